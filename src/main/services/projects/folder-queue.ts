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
