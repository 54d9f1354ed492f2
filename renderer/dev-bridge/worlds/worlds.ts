import type { FakeBridgeSeed } from "../seed.ts";
import { shop } from "./shop.ts";

interface World {
  /** One line for whoever chooses. */
  readonly about: string;
  readonly seed: () => FakeBridgeSeed;
}

/** The invented computers that a browser can open, by the `world` in the page's address. */
export const WORLDS: Readonly<Record<string, World>> = {
  shop: { about: "a bakery before Tết; its AI asks for permission", seed: shop },
};
