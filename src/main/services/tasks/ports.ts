import type { AppEvent } from "@app/shared/ipc/events";
import type { Logger } from "@app/shared/log";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import type { TeamPhase } from "@app/shared/team/team-phase";
import type { ChatHistory } from "./chat-history.ts";
import type { TaskCopies } from "./copies-port.ts";
import type { TaskStore } from "./task-store.ts";
import type { MergeView } from "./task-view.ts";

type Later<T> = T | Promise<T>;

/** What the tasks' view and its requests are made of. */
export interface TasksApiDeps {
  readonly store: TaskStore;
  /** Without it a project has its main task alone. */
  readonly copies?: Pick<TaskCopies, "canAdd" | "create" | "close">;
  readonly history: Pick<ChatHistory, "read">;
  readonly archive?: Pick<ChatHistory, "listArchived" | "readArchived">;
  /** The tasks of a project whose chat runs. */
  running(projectId: string): readonly string[];
  /** How many chats run, by project. */
  runningProjects(): ReadonlyMap<string, number>;
  activeRuns(projectId: string, taskId: string): readonly string[];
  /** The projects with a chat that waits for the user's permission. */
  approvalProjects?(): Iterable<string>;
  teamActive?(projectId: string): Later<boolean>;
  teamPhase?(projectId: string): Later<TeamPhase | null>;
  mergeView?(projectId: string, record: TaskRecord, running: boolean): Later<MergeView>;
  merging?(projectId: string, taskId: string): boolean;
  projectExists(projectId: string): Promise<boolean>;
  isLoose(projectId: string): Promise<boolean>;
  hiddenProjects(): Promise<ReadonlySet<string>>;
  emit(event: AppEvent): void;
  readonly log: Logger;
}
