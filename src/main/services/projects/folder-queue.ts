import type { Logger } from "@app/shared/log";
import { errorName } from "../../log/error-name.ts";
import { serialized } from "../../headless/files/serialized.ts";
import type { ProjectsService } from "./projects.ts";

/**
 * Runs one after another whatever picks, makes or clears away project folders, whichever service asks:
 * so no two take one name, and no pick changes under the work that uses it.
 */
export const inFolderQueue = <T>(task: () => Promise<T>): Promise<T> =>
  serialized("project-folders", task);

const committing = new Set<Promise<unknown>>();

/** Git serves one at a time: whoever commits in a folder, or goes back there, waits for its turn. */
export function inGitQueue<T>(folder: string, task: () => Promise<T>): Promise<T> {
  const work = serialized(`save-points:${folder}`, task);
  committing.add(work);
  const forget = () => void committing.delete(work);
  work.then(forget, forget);
  return work;
}

/** Waits for those who commit now: a git that is ended at its work leaves its folder locked. */
export const gitAtRest = (): Promise<unknown> => Promise.allSettled(committing);

/** At the start, clears away the quick tasks whose folders could not go before. */
export async function cleanupHiddenLoose(
  projects: Pick<ProjectsService, "hiddenLoose" | "cleanupLoose">,
  log: Logger,
): Promise<void> {
  try {
    for (const projectId of await projects.hiddenLoose())
      await inFolderQueue(() => projects.cleanupLoose(projectId));
  } catch (error) {
    log.warn("loose_cleanup_pass_failed", { error: errorName(error) });
  }
}
