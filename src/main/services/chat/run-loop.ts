import { createFinalTextTracker } from "@app/core/text/final-text";
import type { RunHandle } from "@app/shared/runs/adapter";
import type { RunEvent, RunFinishedEvent } from "@app/shared/runs/run-events";
import { errorName } from "../../log/error-name.ts";
import { watchQuota } from "./account-marks.ts";
import { announceTask } from "./chat-run.ts";
import type { ChatRun } from "./chat-run.ts";
import { finishRun } from "./finish.ts";
import type { LiveChats } from "./live-chats.ts";
import type { ChatDeps } from "./ports.ts";
import { createRunRecorder } from "./run-recorder.ts";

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
  const { tasks, log } = deps;
  const { id: runId, project, task, session } = run;
  const finalText = createFinalTextTracker();
  const account = watchQuota(deps, runId, run.profileId);
  const record =
    task && tasks ? createRunRecorder(tasks.history, project.id, task.id, runId) : null;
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
