import type { ChatNotice } from "@app/shared/ipc/chat-records";
import type { ProjectView } from "@app/shared/ipc/projects";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import type { TeamStateName } from "@app/shared/team/team-phase";
import type { ChatGit } from "../../headless/git/chat-git.ts";
import { errorName } from "../../log/error-name.ts";
import type { NewChatRecord } from "../tasks/chat-history.ts";
import type { ChatSlot } from "./live-chats.ts";
import type { ChatDeps } from "./ports.ts";
import type { ChatSession } from "./session.ts";

/** Where a message goes. */
export interface ChatTarget {
  readonly project: ProjectView;
  /** Null in the app's own chats. */
  readonly task: TaskRecord | null;
  /** The task works in a copy of the project. */
  readonly isCopy: boolean;
}

/** A folder as it was when a run began that must not change it. */
export interface WatchedFolder {
  readonly status: string | null;
  readonly head: string | null;
  readonly teamState: TeamStateName | null;
}

/** How the run's folder was left before it began. */
export type FolderBefore =
  /** The run has nothing to do with the folder. */
  | { readonly kind: "apart" }
  /** It may only read. */
  | { readonly kind: "watched"; readonly git: ChatGit; readonly seen: WatchedFolder }
  /** No commit where there is none to go back to. */
  | { readonly kind: "saved"; readonly git: ChatGit; readonly commit: string | null };

/** One run of a chat, from its start to what follows it. */
export interface ChatRun extends ChatTarget {
  readonly id: string;
  readonly slot: ChatSlot;
  readonly folder: string;
  readonly before: FolderBefore;
  /** It belongs to one of the app's own chats. */
  readonly internal: boolean;
  readonly profileId: string;
  /** What the user wrote. */
  readonly text: string;
  readonly session: ChatSession;
  /** Its reply may hold posts. */
  readonly writesPosts: boolean;
}

type KeptNotice = Extract<NewChatRecord, { readonly type: "notice" }>["notice"];

/** Tells the chat pane something, and keeps it unless it is worked out afresh for each look. */
export function sendNotice(
  { emit, tasks }: Pick<ChatDeps, "emit" | "tasks">,
  run: Pick<ChatRun, "id" | "project" | "task">,
  notice: ChatNotice,
): void {
  const { id: runId, project, task } = run;
  const projectId = project.id;
  emit({ kind: "chat", projectId, runId, notice, ...(task && { taskId: task.id }) });
  if (!task || notice.type === "changes" || notice.type === "changesNoBasis") return;
  const kept = notice as KeptNotice; // The compiler can't tell plain notices apart.
  void tasks.history.append(projectId, task.id, { type: "notice", runId, notice: kept });
}

/** The page hears of the task when it can: a listener may itself wait for the one who tells it. */
export function announceTask(
  { tasks, log }: Pick<ChatDeps, "tasks" | "log">,
  projectId: string,
  taskId: string | null,
): void {
  if (taskId === null) return;
  void (async () => tasks.changed(projectId, taskId))().catch((error: unknown) => {
    log.warn("chat_task_changed_failed", { name: errorName(error) });
  });
}
