import { lstat, mkdir, realpath } from "node:fs/promises";
import { basename, dirname, join, resolve, sep } from "node:path";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { ProjectView } from "@app/shared/ipc/projects";
import { errorCode, isMissing } from "../../log/error-code.ts";
import { freeFolder, projectFolderName } from "./folder-name.ts";
import type { LooseTasks, ProjectsDeps } from "./ports.ts";
import type { ProjectRepo } from "../../headless/git/project-repo.ts";
import { refusal, unsafeRoot } from "./refusal.ts";
import type { ProjectRegistry } from "./project-list.ts";

/** The folder that holds the folders of quick tasks. */
const looseFolder = (workspace: string, messages: (key: string) => string): string =>
  join(
    workspace,
    projectFolderName(messages("folders.loose.dir"), () => false),
  );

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
    const others = projects.filter((record) => record !== target).map(({ path }) => path);
    const outcome = await trashLoose(target.path, others, {
      looseDir: looseFolder(await deps.workspaceDir(), deps.messages),
      isSafeProjectRoot: deps.platform.paths.isSafeProjectRoot,
      trash: cleanup.trash,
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

interface LooseTrashPorts {
  readonly looseDir: string;
  readonly isSafeProjectRoot: (path: string) => boolean;
  readonly trash: (path: string) => Promise<void>;
}

/**
 * Moves the folder of a quick task to the system's trash: "ok", or why it stays. A folder that is not
 * exactly what the app made there, or that touches another project, is never moved.
 */
async function trashLoose(
  target: string,
  others: readonly string[],
  ports: LooseTrashPorts,
): Promise<string> {
  if (!ports.isSafeProjectRoot(target)) return "unsafe_path";
  if (others.some((other) => overlap(other, target))) return "unsafe_path";
  try {
    const entry = await lstat(target);
    if (!entry.isDirectory()) return "unsafe_path"; // a link or a junction too
  } catch (error) {
    return isMissing(error) ? "ok" : errorCode(error);
  }

  const real = await realpath(target).catch(() => null);
  const parent = await realpath(ports.looseDir).catch(() => null);
  if (real === null || parent === null || !ports.isSafeProjectRoot(real)) return "unsafe_path";
  if (fold(dirname(real)) !== fold(parent) || fold(real) === fold(parent)) return "unsafe_path";
  for (const other of others) {
    const otherReal = await realOrWritten(other);
    if (otherReal === null || overlap(other, real) || overlap(otherReal, real))
      return "unsafe_path";
  }
  await ports.trash(real);
  return "ok";
}

const fold = (path: string): string => resolve(path).toLowerCase();

function overlap(one: string, other: string): boolean {
  const [a, b] = [fold(one), fold(other)];
  const inside = (child: string, parent: string) =>
    child.startsWith(parent.endsWith(sep) ? parent : parent + sep);
  return a === b || inside(a, b) || inside(b, a);
}

/** Null when it can't be told where the path leads. */
async function realOrWritten(path: string): Promise<string | null> {
  try {
    return await realpath(path);
  } catch (error) {
    return isMissing(error) || errorCode(error) === "ENOTDIR" ? resolve(path) : null;
  }
}
