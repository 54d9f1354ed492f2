import type { AppEvent } from "@app/shared/ipc/events";
import type { IpcData } from "@app/shared/ipc/channels";
import type { ProjectView } from "@app/shared/ipc/projects";
import type { TaskView } from "@app/shared/ipc/tasks";
import type { Logger } from "@app/shared/log";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import type { TeamPhase } from "@app/shared/team/team-phase";
import type { ChatHistory } from "./chat-history.ts";
import type { TaskStore } from "./task-store.ts";

type Later<T> = T | Promise<T>;

export type CanAddCopy =
  | { readonly ok: true }
  /** Without a reason the page only shows no button. */
  | { readonly ok: false; readonly reason?: "oneOnly" | "noGit" };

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

/** Brings the work of a copy into its project. */
export interface TaskMerge {
  /** A merge that nobody asked for: it tells the user itself how it went. */
  auto(projectId: string, taskId: string): Promise<unknown>;
  isMerging(projectId: string, taskId: string): boolean;
  viewState(projectId: string, record: TaskRecord, running: boolean): Promise<TaskView["merge"]>;
}

/** What the tasks' view and its requests are made of. */
export interface TasksApiDeps {
  readonly store: TaskStore;
  readonly copies: Pick<TaskCopies, "canAdd" | "create" | "close">;
  readonly merge: Pick<TaskMerge, "isMerging" | "viewState">;
  readonly history: Pick<ChatHistory, "read" | "listArchived" | "readArchived">;
  /** The tasks of a project whose chat runs. */
  running(projectId: string): readonly string[];
  /** How many chats run, by project. */
  runningProjects(): ReadonlyMap<string, number>;
  activeRuns(projectId: string, taskId: string): readonly string[];
  /** The projects with a chat that waits for the user's permission. */
  approvalProjects(): Iterable<string>;
  teamActive(projectId: string): Later<boolean>;
  teamPhase(projectId: string): Later<TeamPhase | null>;
  projectExists(projectId: string): Promise<boolean>;
  isLoose(projectId: string): Promise<boolean>;
  hiddenProjects(): Promise<ReadonlySet<string>>;
  emit(event: AppEvent): void;
  readonly log: Logger;
}
