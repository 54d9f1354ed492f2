import type { IpcData } from "@app/shared/ipc/channels";
import type { ProjectView } from "@app/shared/ipc/projects";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";

export type CanAddCopy =
  | { readonly ok: true }
  | { readonly ok: false; readonly reason: "oneOnly" | "noGit" };

/** Tasks that each work in a copy of the project folder. */
export interface TaskCopies {
  canAdd(projectId: string): Promise<CanAddCopy>;
  create(projectId: string): Promise<TaskRecord>;
  /** Makes sure of the copy's folder before a run, and answers it. */
  prepareRun(project: ProjectView, record: TaskRecord): Promise<string>;
  /** The newest commit of the copy when the project lacks it. */
  unmergedTip(project: ProjectView, record: TaskRecord): Promise<string | null>;
  isClosing(taskId: string): boolean;
  close(projectId: string, taskId: string, discard: boolean): Promise<IpcData<"tasks.close">>;
}
