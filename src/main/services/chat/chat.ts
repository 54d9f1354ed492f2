/*
 * Answers the page's chat requests and tells the rest of the app which chats are at work.
 * createChat makes one set of live slots, hands it to the send handler and reads it in each
 * lookup, so a stop, a status question and the final shutdown look at the same runs. Requests
 * about files go through folderOf, so a copy task is searched and compared in its own folder and
 * not in the project's.
 */
import { insideRelative, isEnvFile } from "@app/core/files/project-paths";
import { cutUnits } from "@app/shared/text-length";
import type { Handlers, IpcRequest } from "@app/shared/ipc/channels";
import type { ProjectView } from "@app/shared/ipc/projects";
import { gitFailure } from "../../headless/git/run-git.ts";
import { profileFailure } from "../accounts/refusal.ts";
import { INTERNAL_PROJECT_IDS } from "../projects/internal-projects.ts";
import { attachFile } from "./attachments.ts";
import { listFiles } from "./file-search.ts";
import { createLiveChats } from "./live-chats.ts";
import type { ChatDeps } from "./ports.ts";
import { badRequest, chatRefusal } from "./refusal.ts";
import { createRunModeHandlers } from "./run-mode.ts";
import { createSend } from "./send.ts";
import { listCommands } from "./slash-commands.ts";

export type { ChatDeps };

/**
 * The answer to an approval is taken out of the type, so the compiler does not ask for it here.
 */
export type ChatHandlers = Omit<Handlers<"chat">, "chat.answerApproval">;

/** The chats in which the user talks to the AI tools, and the runs that they have at work. */
export interface ChatService {
  readonly handlers: ChatHandlers;
  /** The tasks of a project whose chat runs. */
  readonly running: (projectId: string) => readonly string[];
  readonly taskRuns: (projectId: string, taskId: string) => readonly string[];
  readonly taskOfRun: (
    runId: string,
  ) => { readonly projectId: string; readonly taskId: string } | null;
  readonly projectOfRun: (runId: string) => string | null;
  /** How many tasks run, by project. */
  readonly runningProjects: () => ReadonlyMap<string, number>;
  readonly activeCount: () => number;
  readonly busy: (projectId: string) => boolean;
  /** Stops every run and waits for its end. Nothing starts afterwards. */
  readonly interruptAll: () => Promise<void>;
}

export function createChat(deps: ChatDeps): ChatService {
  const { tasks, log } = deps;
  const live = createLiveChats(log);
  // A slot may hold no run; it then matches no id, and the lookup gives undefined.
  const slotOf = (runId: string) => live.all().find(({ run }) => run?.id === runId);

  async function openProject(projectId: string): Promise<ProjectView> {
    const project = await deps.getProject(projectId);
    if (!project) throw chatRefusal("errors.unknown");
    return project;
  }

  /** Where the task works; null for a copy that has no folder yet. */
  async function folderOf(projectId: string, taskId: string | undefined): Promise<string | null> {
    const project = await openProject(projectId);
    // For the app's own projects a taskId is ignored and never looked up in the store.
    if (taskId === undefined || INTERNAL_PROJECT_IDS.has(projectId)) return project.path;
    const task = await tasks.store.get(projectId, taskId);
    if (!task) throw chatRefusal("tasks.error.notFound");
    // Only a copy can give null here. The callers differ on it: chat.files answers an empty list,
    // chat.changeDiff refuses.
    return task.place === "copy" ? (task.folder ?? null) : project.path;
  }

  return {
    handlers: {
      "chat.send": createSend(deps, live),

      async "chat.stop"({ runId }) {
        // A run that is unknown or already over is no error: the optional chaining skips the
        // interrupt, and a late stop gets the same empty answer.
        await slotOf(runId)?.run?.handle.interrupt();
        return {};
      },

      async "chat.attach"({ projectId, fileName, dataBase64 }) {
        const project = await openProject(projectId);
        const ref = await attachFile(project, deps.appFolder, fileName, dataBase64);
        log.info("chat_attached", { projectId });
        return { ref };
      },

      async "chat.files"({ projectId, taskId, query }) {
        const folder = await folderOf(projectId, taskId);
        return { files: folder === null ? [] : await listFiles(folder, query) };
      },

      async "chat.changeDiff"(request) {
        const folder = await folderOf(request.projectId, request.taskId);
        return { patch: await changeDiff(deps, folder, request) };
      },

      async "chat.commands"({ projectId, profileId }) {
        const project = await openProject(projectId);
        // Only a failure of the registry is turned into an account refusal; an unknown project was
        // refused on the line before.
        const { provider, folder } = await deps.registry.get(profileId).catch((error: unknown) => {
          throw profileFailure(error);
        });
        return { commands: await listCommands(provider, project.path, folder) };
      },

      ...createRunModeHandlers(deps),
    },

    // flatMap drops a slot for which the callback gives an empty array. Slots p/t1, p/null and
    // q/t2 thus give ["t1"] for p.
    running: (projectId) =>
      live
        .all()
        .flatMap((slot) => (slot.projectId === projectId && slot.taskId ? slot.taskId : [])),
    // Unlike running, this also needs the slot to hold a run, so a task can count as running and
    // still have no run id here.
    taskRuns: (projectId, taskId) =>
      live
        .all()
        .flatMap((slot) =>
          slot.projectId === projectId && slot.taskId === taskId && slot.run ? slot.run.id : [],
        ),
    // Null has two meanings: no slot has this run, or its slot has no task. projectOfRun still
    // names the project in the second case.
    taskOfRun(runId) {
      const slot = slotOf(runId);
      return slot?.taskId ? { projectId: slot.projectId, taskId: slot.taskId } : null;
    },
    projectOfRun: (runId) => slotOf(runId)?.projectId ?? null,
    // Slots without a task are not counted, and a project without counted slots has no key. Slots
    // p/t1, p/t2 and p/null give 2 for p, while activeCount gives 3.
    runningProjects() {
      const counts = new Map<string, number>();
      for (const { projectId, taskId } of live.all())
        if (taskId !== null) counts.set(projectId, (counts.get(projectId) ?? 0) + 1);
      return counts;
    },
    activeCount: () => live.all().length,
    // A slot without a task makes its project busy too, although runningProjects leaves it out.
    busy: (projectId) => live.all().some((slot) => slot.projectId === projectId),
    interruptAll: () => live.close(),
  };
}

const COMMIT = /^[0-9a-f]{7,64}$/;
const MAX_PATCH = 200_000;

/** What a run changed in one file. Secrets are never shown, also when they were committed. */
async function changeDiff(
  { git, log }: Pick<ChatDeps, "git" | "log">,
  folder: string | null,
  { projectId, from, to, file }: IpcRequest<"chat.changeDiff">,
): Promise<string> {
  if (!COMMIT.test(from) || !COMMIT.test(to) || !insideRelative(file)) throw badRequest();
  if (isEnvFile(file)) throw chatRefusal("chat.error.changeDenied", "forbidden");
  if (folder === null) throw chatRefusal("errors.unknown");
  try {
    return cutUnits(await git(folder).patch(from, to, file), MAX_PATCH);
  } catch (error) {
    log.warn("chat_change_diff_failed", { projectId, error: gitFailure(error) });
    throw chatRefusal("errors.unknown");
  }
}
