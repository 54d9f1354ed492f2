import { classifyCliStop } from "@app/core/parsers/failure-text";
import {
  CODEX_SANDBOX_DETAIL,
  RESUME_REFUSED_DETAIL,
  STALLED_DETAIL,
} from "@app/shared/runs/error-cards";
import type { ErrorCategory, RunEvent, RunStatus } from "@app/shared/runs/run-events";
import type { CodexSandboxDecision } from "./deps.ts";

/** Why the system itself ended a run. */
export type StopCause = "interrupt" | "timeout" | "stall";

/** The last two events of a run that failed. */
export const failedRun = (
  category: ErrorCategory,
  detail: string,
  sessionId: string,
): readonly RunEvent[] => [
  { type: "error", category, detail },
  { type: "run_finished", status: "error", sessionId },
];

export const finishedRun = (status: RunStatus, sessionId: string): RunEvent => ({
  type: "run_finished",
  status,
  sessionId,
});

export interface RunFacts {
  readonly sessionId: string;
  /** The tool did not know the conversation to resume, or went on with another. */
  readonly sessionRefused: boolean;
  readonly stop: StopCause | null;
  /** The tool had told its outcome, which then stays. */
  readonly told: boolean;
  readonly sandbox: CodexSandboxDecision;
  readonly stderr: string;
  /** The tool had given events. */
  readonly started: boolean;
  /** What the reader of the tool's output makes of its end. */
  readonly lastWords: () => readonly RunEvent[];
}

export interface RunEnding {
  readonly events: readonly RunEvent[];
  /** For the log. */
  readonly detail?: string;
}

const isExit = (event: RunEvent): boolean =>
  event.type === "error" &&
  event.category === "cli_crashed" &&
  event.detail?.startsWith("exit_") === true;

/** What is left to say once the tool's process is gone. */
export function endingOf(run: RunFacts): RunEnding {
  const fail = (category: ErrorCategory, detail: string): RunEnding => ({
    events: failedRun(category, detail, run.sessionId),
    detail,
  });
  if (run.sessionRefused) return fail("cli_crashed", RESUME_REFUSED_DETAIL);
  if (run.stop !== null && !run.told)
    switch (run.stop) {
      case "interrupt":
        return { events: [finishedRun("interrupted", run.sessionId)] };
      case "timeout":
        return { events: failedRun("timeout", "timeout_ms", run.sessionId) };
      case "stall":
        return fail(
          "timeout",
          run.sandbox === "unelevated" ? CODEX_SANDBOX_DETAIL : STALLED_DETAIL,
        );
    }
  const events = run.lastWords();
  const cause = events.some(isExit) ? classifyCliStop(run.stderr, run.started) : null;
  if (cause === null) return { events };
  return {
    events: events.map((event) => (isExit(event) ? { ...event, detail: cause } : event)),
    detail: cause,
  };
}
