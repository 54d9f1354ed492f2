/*
 * Gathers the invented computers in one table, from the name used in the page's address to a
 * description and a function that builds the seed. The table only refers to the builders, so a
 * world is put together when somebody calls its seed. A name that is not in the table finds no
 * world, and whoever looks one up has to allow for that.
 */
import type { FakeBridgeSeed } from "../seed.ts";
import { bareComputer, firstRun } from "./first-run.ts";
import { many } from "./many.ts";
import { shop } from "./shop.ts";
import { teams } from "./teams.ts";
import { noQuota, notices } from "./trouble.ts";

interface World {
  /** One line for whoever chooses. */
  readonly about: string;
  /**
   * A function and not a ready seed, so worlds that nobody opens are never built.
   */
  readonly seed: () => FakeBridgeSeed;
}

/** The invented computers that a browser can open, by the `world` in the page's address. */
export const WORLDS: Readonly<Record<string, World>> = {
  shop: { about: "a bakery before Tết; its AI asks for permission", seed: shop },
  "first-run": { about: "no project yet, and a computer that is ready", seed: firstRun },
  "bare-computer": {
    about: "no project, no Git, no AI tool, nobody signed in",
    seed: bareComputer,
  },
  many: { about: "60 projects, 15 quick tasks, and long names", seed: many },
  teams: { about: "a team of AIs in each of its phases", seed: teams },
  "no-quota": { about: "the bakery, with Claude used up", seed: noQuota },
  notices: { about: "the bakery, with an update and files that cannot be read", seed: notices },
};
