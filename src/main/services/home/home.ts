/*
 * Keeps the time of the latest start in a small JSON file and hands the one before it to the home
 * screen. The first call of `start` or `get` reads the old record and writes the new one; later
 * calls on the same service wait for that same result. A record that can't be understood is
 * renamed, and the service goes on as if there were none.
 */
import { readFile, rename } from "node:fs/promises";
import type { Handlers, IpcData } from "@app/shared/ipc/channels";
import { isIsoUtc } from "@app/shared/ipc/fields";
import { literal, object } from "@app/shared/ipc/guard-kit";
import type { Guarded } from "@app/shared/ipc/guard-kit";
import type { Logger } from "@app/shared/log";
import { swallow } from "../../log/describe-error.ts";
import { errorCode, isMissing } from "../../log/error-code.ts";
import { writeJsonAtomic } from "../../headless/files/atomic-write.ts";
import { serialized } from "../../headless/files/serialized.ts";

export const HOME_FILE = "home.json";

const isHomeState = object({ v: literal(1), startAt: isIsoUtc }, { previousStartAt: isIsoUtc });
type HomeState = Guarded<typeof isHomeState>;

export type HomeView = IpcData<"home.get">;

export interface HomeService {
  /** Notes this start of the program, once a process. */
  start(): Promise<void>;
  get(): Promise<HomeView>;
}

export interface HomeDeps {
  readonly file: string;
  now(): number;
  readonly log: Logger;
}

/** Remembers when the program last started, so that the home screen can tell what is new since. */
export function createHomeService(deps: HomeDeps): HomeService {
  const { file, now, log } = deps;
  // Set by the first call and never cleared, so a failed rotation also stays the answer for this
  // service.
  let rotation: Promise<string | undefined> | undefined;

  async function readPrevious(): Promise<string | undefined> {
    let text: string;
    try {
      text = await readFile(file, "utf8");
    } catch (error) {
      if (isMissing(error)) return undefined;
      // Other read errors stop the rotation before anything is written, so a record that is merely
      // unreadable now is not replaced.
      throw error;
    }
    try {
      const document: unknown = JSON.parse(text);
      if (isHomeState(document)) return document.startAt;
    } catch (error) {
      swallow(log, "home_state_unparsed", error, "debug");
    }
    // Reached by broken JSON and by a wrong shape alike. The rename must come before `rotate`
    // writes, or the new record would replace the old text.
    await rename(file, `${file}.broken-${now()}`);
    return undefined;
  }

  async function rotate(): Promise<string | undefined> {
    // Read before writing: the write below replaces the very time that is wanted here.
    const previousStartAt = await readPrevious();
    const state: HomeState = {
      v: 1,
      startAt: new Date(now()).toISOString(),
      ...(previousStartAt !== undefined && { previousStartAt }),
    };
    try {
      await writeJsonAtomic(file, state);
    } catch (error) {
      // The previous start is already known, so a failed write costs only the next start its
      // answer.
      log.warn("home_state_write_failed", { code: errorCode(error) });
    }
    return previousStartAt;
  }

  const once = () => (rotation ??= serialized(file, rotate));
  return {
    async start() {
      await once();
    },
    async get() {
      const previousStartAt = await once();
      return previousStartAt === undefined ? {} : { previousStartAt };
    },
  };
}

export function createHomeHandlers(home: HomeService): Handlers<"home.get"> {
  return { "home.get": () => home.get() };
}
