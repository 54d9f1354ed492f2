import { createFinalTextTracker } from "@app/core/text/final-text";
import type { RunHandle } from "@app/shared/runs/adapter";
import type { RunEvent, RunFinishedEvent } from "@app/shared/runs/run-events";
import { errorName } from "../../log/error-name.ts";
import type { ChatHistory, NewChatRecord } from "../tasks/chat-history.ts";
import { watchQuota } from "./account-marks.ts";
import { announceTask } from "./chat-run.ts";
import type { ChatRun } from "./chat-run.ts";
import { finishRun } from "./finish.ts";
import type { LiveChats } from "./live-chats.ts";
import type { ChatDeps } from "./ports.ts";

/** Brings a run's events to the page and into the history, and finishes the run off. Never fails. */
export async function followRun(
  deps: ChatDeps,
  live: LiveChats,
  run: ChatRun,
  handle: RunHandle,
): Promise<void> {
  const { log, tasks } = deps;
  const { id: runId, project, task, slot } = run;
  let hasMore = false;
  try {
    const { end, answer } = await streamRun(deps, run, handle);
    hasMore = await finishRun(deps, run, end, answer);
  } catch (error) {
    log.warn("chat_failed", { runId, name: errorName(error), afterFinish: true });
  } finally {
    live.free(slot);
    announceTask(deps, project.id, slot.taskId);
  }
  if (!hasMore || !task) return;
  tasks.merge.auto(project.id, task.id).catch((error: unknown) => {
    log.warn("chat_auto_merge_failed", { runId, name: errorName(error) });
  });
}

interface StreamEnd {
  readonly end: RunFinishedEvent;
  /** What the AI said last. */
  readonly answer: string;
}

/** The end is held back: the page gets it once everything about the run is told and kept. */
async function streamRun(deps: ChatDeps, run: ChatRun, handle: RunHandle): Promise<StreamEnd> {
  const { tasks, log } = deps;
  const { id: runId, project, task, session } = run;
  const finalText = createFinalTextTracker();
  const account = watchQuota(deps, runId, run.profileId);
  const record = task && createRunRecorder(tasks.history, project.id, task.id, runId);
  let end: RunFinishedEvent | null = null;

  const pass = (event: RunEvent) => {
    const words = finalText.take(event);
    record?.(event, words);
    deps.emit({ kind: "run", runId, event });
  };
  try {
    for await (const event of handle) {
      await account.take(event);
      if (event.type === "run_finished") {
        end ??= event;
        continue;
      }
      pass(event);
      if (event.type === "run_started" && event.sessionId !== "") {
        const { provider, sessionId } = event;
        if (session.resumeId !== undefined && session.resumeId !== sessionId)
          log.info("task_session_changed", { provider });
        await session.keep(sessionId);
      }
      if (event.type === "error" && event.detail === "resume_refused") session.forget();
    }
  } catch (error) {
    log.warn("chat_failed", { runId, name: errorName(error), afterFinish: end !== null });
  }
  if (!end) {
    pass({ type: "error", category: "unknown" });
    end = { type: "run_finished", status: "error", sessionId: "" };
  }
  account.noteQuota(end.status === "success");
  return { end, answer: finalText.text() };
}

type StoredEvent = Extract<NewChatRecord, { readonly type: "run" }>["event"];

/**
 * Keeps the events of one run in its task's chat, each after the words that it ended. The history
 * keeps the order of the calls, so nobody waits for it.
 */
function createRunRecorder(
  history: Pick<ChatHistory, "append">,
  projectId: string,
  taskId: string,
  runId: string,
): (event: RunEvent, endedWords: string) => void {
  const keep = (record: NewChatRecord) => void history.append(projectId, taskId, record);
  return (event, endedWords) => {
    if (endedWords !== "") keep({ type: "text", runId, text: endedWords });
    const stored = storedEvent(event);
    if (stored) keep({ type: "run", runId, event: stored });
  };
}

/** Words are kept in one piece, and some things are shown only while they happen. */
function storedEvent(event: RunEvent): StoredEvent | null {
  if (event.type === "text_delta" || event.type === "approval_needed") return null;
  if (event.type === "compacted") return null;
  if (event.type !== "tool_call") return event;
  const { type, kind, target } = event;
  return { type, kind, target };
}
