/*
 * Connects the page's project calls to the projects service. Calls that make or open folders, and
 * the clean-up after a removal, go through inFolderQueue; reads and title changes go straight to
 * the service. A removal brings its own guard: the service runs refuseWhileBusy before it hides
 * the project, and the guard throws a list of what is still at work.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { Blocker } from "@app/shared/ipc/errors";
import type { TaskView } from "@app/shared/ipc/tasks";
import type { Logger } from "@app/shared/log";
import { inFolderQueue } from "./folder-queue.ts";
import type { LooseTasks, ProjectsService } from "./projects.ts";
import { refusal } from "./refusal.ts";

/** What may still be at work in a project. */
export interface ProjectActivity {
  copyTasks(projectId: string): Promise<readonly Pick<TaskView, "id" | "merge">[]>;
  /** The tasks whose chat runs. */
  chatRuns(projectId: string): readonly string[];
  teamActive(projectId: string): boolean | Promise<boolean>;
  previewRunning(projectId: string): boolean;
  heldPosts(projectId: string): Promise<number>;
}

export interface ProjectHandlerDeps {
  readonly projects: ProjectsService;
  readonly looseTasks: LooseTasks;
  readonly activity: ProjectActivity;
  /** Opens a folder with the system. */
  readonly openPath: (path: string) => Promise<void>;
  readonly log: Logger;
}

/**
 * Caps only the number that is told: 1,500 held posts are answered as 1,000, and the project still
 * counts as busy.
 */
const COUNT_MAX = 1_000;
/**
 * A blocker names at most this many ids while its count isn't cut to match: 25 running chats give
 * count 25 and the first 20 ids.
 */
const IDS_MAX = 20;
/**
 * Copies in these states are told as merge_waiting; a copy in any other state is told as
 * copy_task, so it blocks as well.
 */
const MERGING: ReadonlySet<string> = new Set(["waiting", "merging", "resolving", "needsUser"]);

export function createProjectHandlers(deps: ProjectHandlerDeps): Handlers<"projects"> {
  const { projects, openPath } = deps;
  return {
    "projects.list": async () => ({ projects: await projects.list() }),
    "projects.templates": async () => ({ templates: await projects.templates() }),
    "projects.templateNeeds": ({ templateId }) => projects.templateNeeds(templateId),
    "projects.createFromTemplate": async (request) => ({
      project: await inFolderQueue(() => projects.createFromTemplate(request)),
    }),
    "projects.pickFolder": (request) => inFolderQueue(() => projects.pickFolder(request)),
    "projects.openFolder": (request) => inFolderQueue(() => projects.openFolder(request)),
    "projects.createFolder": (request) => inFolderQueue(() => projects.createFolder(request)),
    "projects.createLoose": async () => ({
      project: await inFolderQueue(() => projects.createLoose(deps.looseTasks)),
    }),
    "projects.importEnv": async ({ projectId, accept }) => ({
      moved: await projects.importEnv(projectId, accept),
    }),
    "projects.rename": async (request) => ({ project: await projects.rename(request) }),
    "projects.promote": async (request) => ({ project: await projects.promote(request) }),

    async "projects.remove"(request) {
      const { projectId } = request;
      await projects.remove(request, (id) => refuseWhileBusy(deps, id));
      // Comes second because it only takes a quick task that is already hidden; for an ordinary
      // project it finds nothing and returns. It logs its failures instead of throwing, so the
      // removal is still answered as done.
      await inFolderQueue(() => projects.cleanupLoose(projectId));
      return {};
    },

    async "projects.reveal"({ projectId }) {
      const project = await projects.get(projectId);
      if (!project) throw refusal("errors.unknown");
      await openPath(project.path).catch(() => Promise.reject(refusal("errors.unknown")));
      return {};
    },
  };
}

/**
 * Runs inside the registry's step, so no other step can change the list between this check and the
 * hiding. It throws to refuse; a plain return lets the removal go on.
 */
async function refuseWhileBusy(
  { activity, log }: Pick<ProjectHandlerDeps, "activity" | "log">,
  projectId: string,
): Promise<void> {
  const copies = await activity.copyTasks(projectId);
  const chats = activity.chatRuns(projectId);
  const hasTeam = await activity.teamActive(projectId);
  const heldPosts = await activity.heldPosts(projectId);
  const merging = copies.filter(({ merge }) => MERGING.has(merge));
  const open = copies.filter(({ merge }) => !MERGING.has(merge));
  // Zero gives an empty list, so a kind with nothing to tell adds nothing to the spread below.
  const counted = (kind: Blocker["kind"], count: number): readonly Blocker[] =>
    count > 0 ? [{ kind, count: Math.min(count, COUNT_MAX) }] : [];
  const named = (kind: Blocker["kind"], ids: readonly string[]): readonly Blocker[] =>
    counted(kind, ids.length).map((blocker) => ({ ...blocker, ids: ids.slice(0, IDS_MAX) }));

  const blockers = [
    ...counted("team_run", hasTeam ? 1 : 0),
    ...named("chat_run", chats),
    ...named(
      "merge_waiting",
      merging.map(({ id }) => id),
    ),
    ...named(
      "copy_task",
      open.map(({ id }) => id),
    ),
    ...counted("preview", activity.previewRunning(projectId) ? 1 : 0),
    ...counted("held_post", heldPosts),
  ];
  if (blockers.length === 0) return;
  const kinds = blockers.map(({ kind }) => kind).join(",");
  log.warn("projects_remove_refused", { projectId, kinds });
  throw new IpcHandlerError("failed", "projects.error.remove_busy", { blockers });
}
