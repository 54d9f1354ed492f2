import { mkdir } from "node:fs/promises";
import { basename } from "node:path";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { ProjectView } from "@app/shared/ipc/projects";
import { errorCode } from "../../log/error-code.ts";
import { freeFolder } from "./free-folder.ts";
import { looseFolder, trashLoose } from "./loose-folder.ts";
import type { LooseTasks, ProjectsDeps } from "./ports.ts";
import type { ProjectRepo } from "../../headless/git/project-repo.ts";
import { refusal, unsafeRoot } from "./refusal.ts";
import type { ProjectRegistry } from "./project-list.ts";

/** The code that a log line tells of an error. */
const codeOf = (error: unknown): string => {
  const code = errorCode(error);
  return code === "unknown" && error instanceof Error ? error.name : code;
};

/** Makes the folder, the one task and the entry of a quick task. */
export async function createLoose(
  deps: ProjectsDeps,
  registry: ProjectRegistry,
  repo: ProjectRepo,
  tasks: LooseTasks,
): Promise<ProjectView> {
  const { log, messages } = deps;
  const { isSafeProjectRoot } = deps.platform.paths;
  const failed = () => refusal("projects.error.create_failed");
  const parent = looseFolder(await deps.workspaceDir(), messages);
  const folder = freeFolder(parent, messages("folders.loose.name"));
  if (!isSafeProjectRoot(parent) || !isSafeProjectRoot(folder)) throw unsafeRoot();
  try {
    await mkdir(parent, { recursive: true });
    await mkdir(folder);
  } catch {
    throw failed();
  }
  const made = await repo.ensure(folder);
  if (made.state === "failed")
    throw made.reason === "git_missing" ? refusal("setup.fix.git.missing") : failed();

  const record = registry.newRecord({ title: basename(folder), path: folder, loose: true });
  try {
    await tasks.ensureMain(record.id);
  } catch (error) {
    throw error instanceof IpcHandlerError && error.key !== undefined ? error : failed();
  }
  try {
    await registry.register(record);
  } catch {
    await tasks.dropProject(record.id).catch((error) => {
      log.warn("project_loose_rollback_failed", { projectId: record.id, error: codeOf(error) });
    });
    throw failed();
  }
  log.info("project_loose_created", { projectId: record.id });
  return record;
}

/**
 * Clears away a quick task that left the list: its folder goes to the trash, then its chat, its task
 * and its entry. Whatever stops it, the entry stays hidden and the next start tries again.
 */
export async function cleanupLoose(
  deps: ProjectsDeps,
  registry: ProjectRegistry,
  projectId: string,
): Promise<void> {
  const { log, cleanup } = deps;
  const failed = (error: string) => log.warn("loose_cleanup_failed", { projectId, error });
  try {
    const projects = await registry.load();
    const target = projects.find(({ id, loose, hidden }) => id === projectId && loose && hidden);
    if (!target) return;
    if (!cleanup) return failed("no_port");
    const others = projects.filter((record) => record !== target).map(({ path }) => path);
    const outcome = await trashLoose(target.path, others, {
      looseDir: looseFolder(await deps.workspaceDir(), deps.messages),
      isSafeProjectRoot: deps.platform.paths.isSafeProjectRoot,
      ...(cleanup.trash && { trash: cleanup.trash }),
    });
    if (outcome !== "ok") return failed(outcome);
    await cleanup.history.removeProject(projectId);
    await cleanup.tasks.dropProject(projectId);
    await registry.step(() =>
      registry.save((known) =>
        known.filter(({ id, loose, hidden }) => !(id === projectId && loose && hidden)),
      ),
    );
    log.info("loose_cleaned", { projectId });
  } catch (error) {
    failed(codeOf(error));
  }
}
