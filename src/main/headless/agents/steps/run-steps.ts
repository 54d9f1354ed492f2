import type { Adapter, RunHandle } from "@app/shared/runs/adapter";
import type { ErrorCategory, RunEvent, RunStatus } from "@app/shared/runs/run-events";

/** The state of a run that goes through a run below it. */
export interface WrappedRun {
  interrupted(): boolean;
  /** The run below, from now on interrupted with this one. */
  follow(inner: RunHandle): RunHandle;
}

/**
 * A run handle made of steps that start when the first event is asked for. An interrupt before the run
 * below has begun is the steps' to notice.
 */
export function wrapRun(steps: (run: WrappedRun) => AsyncIterable<RunEvent>): RunHandle {
  let read = false;
  let interrupted = false;
  let below: RunHandle | null = null;
  const run: WrappedRun = {
    interrupted: () => interrupted,
    follow: (inner) => (below = inner),
  };
  return {
    [Symbol.asyncIterator]() {
      if (read) throw new Error("run_handle_single_consumer");
      read = true;
      return steps(run)[Symbol.asyncIterator]();
    },
    async interrupt() {
      interrupted = true;
      await below?.interrupt();
    },
  };
}

/** The adapter, whose runs' events pass through `tapped`. */
export function tapRunsOf(
  adapter: Adapter,
  tapped: (run: RunHandle, profileId: string) => AsyncIterator<RunEvent>,
): Adapter {
  const tap = (run: RunHandle, profileId: string): RunHandle => ({
    [Symbol.asyncIterator]: () => tapped(run, profileId),
    interrupt: () => run.interrupt(),
  });
  return {
    ...adapter,
    startRun: (options) => tap(adapter.startRun(options), options.profileId),
    resume: (sessionId, options) => tap(adapter.resume(sessionId, options), options.profileId),
  };
}

/** The end of a run whose tool was never started. */
export const unstarted = (status: RunStatus, sessionId = ""): RunEvent => ({
  type: "run_finished",
  status,
  sessionId,
});

/** Refuses a run before its tool starts. */
export const refusedRun = (
  detail: string,
  category: ErrorCategory = "unknown",
  sessionId = "",
): readonly RunEvent[] => [{ type: "error", category, detail }, unstarted("error", sessionId)];
