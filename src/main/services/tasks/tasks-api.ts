/*
 * Answers the page's requests about tasks and tells it when one has changed. The handlers check
 * the project, and where needed the task, before they turn to the store, the copies or the chat
 * history, and failed checks are thrown as refusals with a message key. Records leave as views
 * that include what is running at that moment. `announce` builds the same view outside a request
 * and logs its failures instead of throwing them.
 */
import { cleanTitle } from "@app/shared/clean-title";
import { cutUnits } from "@app/shared/text-length";
import type { Handlers, IpcData } from "@app/shared/ipc/channels";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import { TASK_TITLE_MAX } from "@app/shared/ipc/tasks";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import { errorName } from "../../log/error-name.ts";
import { INTERNAL_PROJECT_IDS } from "../projects/internal-projects.ts";
import type { TasksApiDeps } from "./ports.ts";
import { taskRefusal } from "./refusal.ts";
import { liveView } from "./task-view.ts";
import { OPEN_TASKS_MAX } from "./task-store.ts";
import { titleFromMessage } from "./task-titles.ts";
import { summarize } from "./tasks-summary.ts";

export type { TasksApiDeps };

export type TasksHandlers = Omit<Handlers<"tasks">, "tasks.merge" | "tasks.adopt">;

export interface TasksApi {
  /** Tells the page what has become of a task. Never fails. */
  announce(projectId: string, taskId: string): Promise<void>;
  readonly handlers: TasksHandlers;
}

export function createTasksApi(deps: TasksApiDeps): TasksApi {
  const { store, copies, history, log } = deps;
  const view = (projectId: string, record: TaskRecord) => liveView(deps, projectId, record);

  async function checkProject(projectId: string): Promise<void> {
    // Internal projects are refused with the same key as missing ones, before `projectExists` is
    // asked.
    if (INTERNAL_PROJECT_IDS.has(projectId) || !(await deps.projectExists(projectId)))
      throw taskRefusal("tasks.error.notFound");
  }

  async function checkTask(projectId: string, taskId: string): Promise<void> {
    await checkProject(projectId);
    if (!(await store.get(projectId, taskId))) throw taskRefusal("tasks.error.notFound");
  }

  async function roomFor(
    projectId: string,
    open: number,
  ): Promise<Pick<IpcData<"tasks.list">, "canAdd" | "reason">> {
    // The first reason that applies wins, and the copies are asked last. Their `ok` is renamed and
    // the rest passed on: `{ ok: false, reason: "noGit" }` becomes `{ canAdd: false, reason:
    // "noGit" }`.
    if (await deps.isLoose(projectId)) return { canAdd: false, reason: "loose" };
    if (open >= OPEN_TASKS_MAX) return { canAdd: false, reason: "tooMany" };
    const { ok: canAdd, ...why } = await copies.canAdd(projectId);
    return { canAdd, ...why };
  }

  async function createCopy(projectId: string): Promise<TaskRecord> {
    await checkProject(projectId);
    // Checked here again, since a create request need not follow a listing that said `canAdd:
    // false`.
    if (await deps.isLoose(projectId)) throw taskRefusal("tasks.error.loose");
    return copies.create(projectId);
  }

  const closedChats = async (projectId: string) =>
    history.listArchived(projectId, await store.listClosed(projectId));

  return {
    async announce(projectId, taskId) {
      try {
        const record = await store.get(projectId, taskId);
        if (record) deps.emit({ kind: "task", projectId, task: await view(projectId, record) });
      } catch (error) {
        log.warn("task_announce_failed", { name: errorName(error) });
      }
    },

    handlers: {
      async "tasks.list"({ projectId }) {
        await checkProject(projectId);
        // Must come before the list is read, so that a project seen for the first time already
        // shows its main task.
        await store.ensureMain(projectId);
        const records = await store.list(projectId);
        const isMain = ({ place }: TaskRecord) => place === "folder";
        // The main task goes first; the others keep the order of the store.
        const ordered = [...records.filter(isMain), ...records.filter((each) => !isMain(each))];
        const [tasks, room] = await Promise.all([
          Promise.all(ordered.map((record) => view(projectId, record))),
          roomFor(projectId, records.length),
        ]);
        return { tasks, ...room };
      },

      "tasks.summary": () => summarize(deps),

      async "tasks.create"({ projectId, source }) {
        let created: TaskRecord;
        try {
          created = await createCopy(projectId);
        } catch (error) {
          // Only an `IpcHandlerError` brings a key for the log. The error itself is thrown on
          // unchanged, so the page still gets its reason.
          const key = (error instanceof IpcHandlerError && error.key) || "unknown";
          log.warn("task_create_refused", { projectId, source, key });
          throw error;
        }
        log.info("task_created", { projectId, taskId: created.id, source });
        // Reads the record again, as it may have changed since it was made; if it is no longer
        // open, the created one serves.
        const record = (await store.get(projectId, created.id)) ?? created;
        return { task: await view(projectId, record) };
      },

      async "tasks.rename"({ projectId, taskId, title: typed }) {
        await checkTask(projectId, taskId);
        const title = cleanTitle(typed);
        if (title === null) throw taskRefusal("errors.unknown");
        const record = await store.update(projectId, taskId, (task) => ({
          ...task,
          title,
          titleSet: true,
        }));
        // The task was there at the check but can be closed or removed before the update, which
        // then gives null.
        if (!record) throw taskRefusal("tasks.error.notFound");
        return { task: await view(projectId, record) };
      },

      async "tasks.close"({ projectId, taskId, discard = false }) {
        await checkTask(projectId, taskId);
        return copies.close(projectId, taskId, discard);
      },

      async "tasks.archived"({ projectId }) {
        await checkProject(projectId);
        // A chat without a user message counts as an empty text and so gets an empty title.
        const items = (await closedChats(projectId)).map(({ firstUser = "", ...chat }) => ({
          ...chat,
          title: cutUnits(titleFromMessage(firstUser), TASK_TITLE_MAX),
        }));
        return { items };
      },

      async "tasks.archiveRead"({ projectId, archiveId }) {
        await checkProject(projectId);
        const chats = await closedChats(projectId);
        // Only an id found among this project's closed chats reaches `readArchived`; an open
        // task's id is refused.
        if (!chats.some((chat) => chat.archiveId === archiveId))
          throw taskRefusal("tasks.error.notFound");
        return { records: await history.readArchived(projectId, archiveId) };
      },

      async "tasks.history"({ projectId, taskId }) {
        await checkTask(projectId, taskId);
        const records = await history.read(projectId, taskId);
        return { records, active: deps.activeRuns(projectId, taskId) };
      },
    },
  };
}
