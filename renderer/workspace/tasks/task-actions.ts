/*
 * Carries out what the user asks of a task by sending it to the main process, and brings the
 * answers back into the shared tasks state. Creating and renaming put the task they get back into
 * its project's list and tell a failure through `errorKey` in the state. Closing, adopting and
 * merging leave the state alone and hand the failure to their caller. A created task is also
 * brought to the front, by way of the task choice.
 */
import type { IpcData, IpcRequest } from "@app/shared/ipc/channels";
import { ipcErrorKey } from "../../foundation/ipc-error-key.ts";
import type { TaskChoice } from "./task-choice.ts";
import type { TaskLists, TasksCore } from "./task-lists.ts";
import { projectTasks } from "./tasks-state.ts";

export type CloseAnswer = IpcData<"tasks.close"> & { readonly errorKey?: string };

export type AdoptAnswer =
  | { readonly ok: true; readonly taskId: string }
  | { readonly ok: false; readonly key: string; readonly reason?: string };

/** What can be done with a task. */
export function createTaskActions(
  { bridge, store, change }: TasksCore,
  { putKnownTask }: TaskLists,
  { target, focusTask }: TaskChoice,
) {
  return {
    async create(
      source: IpcRequest<"tasks.create">["source"],
      projectId: string | undefined = target(),
    ): Promise<boolean> {
      // Without a project nothing is sent, and the state stays as it was.
      if (projectId === undefined) return false;
      const answer = await bridge.invoke("tasks.create", { projectId, source });
      if (!answer.ok) {
        change({ errorKey: ipcErrorKey(answer.error) });
        return false;
      }
      const { task } = answer.data;
      // Read after the answer, so that a task event handled during the wait is already in this
      // list.
      const { tasks } = projectTasks(store.get(), projectId);
      // Its event may have come first, and tells more.
      if (!tasks.some(({ id }) => id === task.id)) putKnownTask(projectId, task);
      change({ errorKey: undefined });
      // Comes after the task is in the list: `selectedTask` falls back to the main task for an id
      // it does not find there.
      focusTask(projectId, task.id);
      return true;
    },
    async rename(projectId: string, taskId: string, title: string): Promise<boolean> {
      const answer = await bridge.invoke("tasks.rename", { projectId, taskId, title });
      if (answer.ok) putKnownTask(projectId, answer.data.task);
      else change({ errorKey: ipcErrorKey(answer.error) });
      return answer.ok;
    },
    /** The task leaves the tree by the event that follows. */
    async close(projectId: string, taskId: string, discard: boolean): Promise<CloseAnswer> {
      // `discard` is sent only when true; spreading `false` adds no field.
      const answer = await bridge.invoke("tasks.close", {
        projectId,
        taskId,
        ...(discard && { discard }),
      });
      if (answer.ok) return answer.data;
      // The fallback matters: callers know a refusal by `errorKey` alone, so a failure without a
      // key would look like a closed task.
      return { errorKey: ipcErrorKey(answer.error) ?? "errors.unknown" };
    },
    /** Makes a quick task a task of a project. */
    async adopt(projectId: string, targetProjectId: string): Promise<AdoptAnswer> {
      const answer = await bridge.invoke("tasks.adopt", { projectId, targetProjectId });
      if (answer.ok) return { ok: true, taskId: answer.data.taskId };
      const { reason } = answer.error;
      const key = ipcErrorKey(answer.error) ?? "errors.unknown";
      // `reason` is left out altogether when there is none, not set to undefined.
      return { ok: false, key, ...(reason !== undefined && { reason }) };
    },
    /** Answers why not; what came of it is told by the chat's notices. */
    async merge(projectId: string, taskId: string): Promise<string | undefined> {
      const answer = await bridge.invoke("tasks.merge", { projectId, taskId });
      return answer.ok ? undefined : ipcErrorKey(answer.error);
    },
  };
}
