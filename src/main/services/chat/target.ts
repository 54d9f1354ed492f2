import { stat } from "node:fs/promises";
import type { ProjectView } from "@app/shared/ipc/projects";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import type { ChatSlot, LiveChats } from "./live-chats.ts";
import type { ChatDeps } from "./ports.ts";
import { chatRefusal } from "./refusal.ts";

/** Where a message goes. */
export interface ChatTarget {
  readonly project: ProjectView;
  /** Null in the app's own chats. */
  readonly task: TaskRecord | null;
  /** The task works in a copy of the project. */
  readonly isCopy: boolean;
}

/** Finds the project and the task of a message; without a named task it is the main one. */
export async function openTarget(
  deps: ChatDeps,
  live: LiveChats,
  slot: ChatSlot,
  internal: boolean,
): Promise<ChatTarget> {
  const { projectId } = slot;
  const project = await deps.getProject(projectId);
  if (!project) throw chatRefusal("errors.unknown");
  if (internal) return { project, task: null, isCopy: false };
  if (!(await isFolder(project.path))) {
    deps.log.warn("chat_folder_missing", { projectId });
    throw chatRefusal("chat.error.folderMissing");
  }
  const task = await openTask(deps, live, slot);
  return { project, task, isCopy: task?.place === "copy" };
}

async function openTask(
  { tasks }: ChatDeps,
  live: LiveChats,
  slot: ChatSlot,
): Promise<TaskRecord | null> {
  if (!tasks) return null;
  const { projectId, taskId } = slot;
  const task =
    taskId === null
      ? await tasks.store.ensureMain(projectId)
      : await tasks.store.get(projectId, taskId);
  if (!task || tasks.copies?.isClosing(task.id)) throw chatRefusal("tasks.error.notFound");
  live.assign(slot, task.id);
  if (tasks.merging?.(projectId, task.id)) throw chatRefusal("chat.error.mergePending");
  return task;
}

const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );
