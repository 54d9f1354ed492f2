/*
 * Loads, saves and changes the accounts in one JSON file, which is opened afresh for each call.
 * Saving also goes through the opened file's `update`, so a file that cannot be read is refused
 * instead of replaced. Each call runs inside `refusing`, which turns that one failure into the
 * error that callers know.
 */
import { ProfileError } from "@app/core/profiles/profile-error";
import type { ProfileStore } from "@app/core/profiles/profile-store";
import { PersistedError } from "@app/shared/persisted/row";
import type { UnreadableReason } from "@app/shared/persisted/row";
import { openPersisted } from "../../persisted/open-persisted.ts";
import { reportUnreadable } from "../../persisted/unreadable-files.ts";

/** Leaves a change without writing. */
class Unchanged extends Error {}

/** The AI accounts of this computer's user, in one file. */
export function createJsonProfileStore(
  file: string,
  report: (file: string, reason: UnreadableReason) => void = reportUnreadable,
): Required<ProfileStore> {
  const open = () => openPersisted("P21", file, { reportUnreadable: report });
  return {
    load: () => refusing(async () => (await open().read()).value ?? null),
    save: (state) =>
      refusing(async () => {
        await open().update(() => state);
      }),
    update: (change) =>
      refusing(async () => {
        try {
          await open().update((current) => {
            const next = change(current ?? null);
            // Throwing is the way out of a callback that must otherwise return a state to write;
            // the catch below ends it as a success.
            if (next === null) throw new Unchanged();
            return next;
          });
        } catch (error) {
          if (!(error instanceof Unchanged)) throw error;
        }
      }),
  };
}

async function refusing<T>(task: () => Promise<T>): Promise<T> {
  try {
    return await task();
  } catch (error) {
    if (error instanceof PersistedError && error.code === "unreadable")
      throw new ProfileError("profiles_unreadable");
    // Other failures, such as one thrown by `change` itself, pass through as they are.
    throw error;
  }
}
