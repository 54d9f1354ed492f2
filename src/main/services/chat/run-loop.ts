import { createFinalText } from "@app/core/text/final-text";
import type { RunHandle } from "@app/shared/runs/adapter";
import type { RunEvent, RunFinishedEvent } from "@app/shared/runs/run-events";
import { errorName } from "../../headless/agents/error-name.ts";
import { markAccount } from "./account-marks.ts";
import { announceTask } from "./chat-run.ts";
import type { ChatRun } from "./chat-run.ts";
import { finishRun } from "./finish.ts";
import type { NewChatRecord } from "./history.ts";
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
  void (async () => tasks?.autoMerge?.(project.id, task.id))().catch((error: unknown) => {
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
  const { log } = deps;
  const { id: runId, session } = run;
  const finalText = createFinalText();
  const account = markAccount(deps, runId, run.profileId);
  let end: RunFinishedEvent | null = null;

  const pass = (event: RunEvent) => {
    keepEvent(deps, run, event, finalText.take(event));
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
  account.settle(end.status === "success");
  return { end, answer: finalText.text() };
}

/**
 * Keeps one event in the task's chat, after the words that came before it. The history keeps the
 * order of the calls, so nobody waits for it.
 */
function keepEvent({ tasks }: ChatDeps, run: ChatRun, event: RunEvent, words: string): void {
  const { id: runId, project, task } = run;
  if (!tasks || !task) return;
  const keep = (record: NewChatRecord) => void tasks.history.append(project.id, task.id, record);
  if (words !== "") keep({ type: "text", runId, text: words });
  const kept = keptEvent(event);
  if (kept) keep({ type: "run", runId, event: kept });
}

type KeptEvent = Extract<NewChatRecord, { readonly type: "run" }>["event"];

/** Words are kept in one piece, and some things are shown only while they happen. */
function keptEvent(event: RunEvent): KeptEvent | null {
  if (event.type === "text_delta" || event.type === "approval_needed") return null;
  if (event.type === "compacted") return null;
  if (event.type !== "tool_call") return event;
  const { type, kind, target } = event;
  return { type, kind, target };
}
