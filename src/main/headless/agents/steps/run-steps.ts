import type { Adapter, RunHandle, RunOptions } from "@app/shared/runs/adapter";
import type { ErrorCategory, RunEvent, RunStatus } from "@app/shared/runs/run-events";

/** What a step on the way to a run's tool can do besides answering. */
export interface RunAtStep {
  readonly interrupted: () => boolean;
  /** Hears every event from here on, before the steps above do. It passes on what they shall hear, or null. */
  readonly hear: (listener: Listener) => void;
  /** Is done when the run has ended, in whatever way: what was taken last is given back first. */
  readonly atEnd: (work: Work) => void;
}

type Listener = (event: RunEvent) => RunEvent | null | Promise<RunEvent | null>;
type Work = () => unknown;

/** A run that ends before its tool starts, with what it tells. */
export interface EndedRun {
  readonly events: readonly RunEvent[];
}

/** Answers with the options that the run goes on with, or with its end. */
export type RunStep = (
  options: RunOptions,
  run: RunAtStep,
) => RunOptions | EndedRun | Promise<RunOptions | EndedRun>;

/**
 * The one way of a run: its steps from the first to the last, then its tool. Nothing begins before the
 * first event is asked for.
 */
export function runThrough(
  options: RunOptions,
  steps: readonly RunStep[],
  start: (options: RunOptions) => RunHandle,
): RunHandle {
  let read = false;
  let interrupted = false;
  let tool: RunHandle | null = null;
  const listeners: Listener[] = [];
  const works: Work[] = [];
  const run: RunAtStep = {
    interrupted: () => interrupted,
    hear: (listener) => void listeners.unshift(listener),
    atEnd: (work) => void works.unshift(work),
  };

  async function* told(): AsyncGenerator<RunEvent> {
    let ready = options;
    for (const step of steps) {
      const answer = await step(ready, run);
      if ("events" in answer) return yield* answer.events;
      if (interrupted) return yield unstarted("interrupted");
      ready = answer;
    }
    tool = start(ready);
    yield* tool;
  }

  async function* heard(): AsyncGenerator<RunEvent> {
    try {
      for await (const event of told()) {
        let passed: RunEvent | null = event;
        for (const listener of listeners) passed &&= await listener(passed);
        if (passed) yield passed;
      }
    } finally {
      await doAll(works);
    }
  }

  return {
    [Symbol.asyncIterator]() {
      if (read) throw new Error("run_handle_single_consumer");
      read = true;
      return heard();
    },
    async interrupt() {
      interrupted = true;
      await tool?.interrupt();
    },
  };
}

/** One that fails keeps none of the others from being done. */
async function doAll([first, ...rest]: readonly Work[]): Promise<void> {
  try {
    await first?.();
  } finally {
    if (rest.length > 0) await doAll(rest);
  }
}

/** The run, to which somebody else listens. */
export function heardRun(
  run: RunHandle,
  listener: { readonly event: (event: RunEvent) => void; readonly end?: () => void },
): RunHandle {
  async function* heard(): AsyncGenerator<RunEvent> {
    try {
      for await (const event of run) {
        listener.event(event);
        yield event;
      }
    } finally {
      listener.end?.();
    }
  }
  return { [Symbol.asyncIterator]: heard, interrupt: () => run.interrupt() };
}

/** The adapter, whose runs go through these steps first. */
export const withSteps = (adapter: Adapter, ...steps: readonly RunStep[]): Adapter => ({
  ...adapter,
  startRun: (options) => runThrough(options, steps, (ready) => adapter.startRun(ready)),
  resume: (resumeId, options) =>
    runThrough({ ...options, resumeId }, steps, (ready) => adapter.resume(resumeId, ready)),
});

/** The end of a run whose tool was never started. */
const unstarted = (status: RunStatus, sessionId = ""): RunEvent => ({
  type: "run_finished",
  status,
  sessionId,
});

export const interruptedRun = (sessionId: string): EndedRun => ({
  events: [unstarted("interrupted", sessionId)],
});

export const refusedRun = (
  detail: string,
  category: ErrorCategory = "unknown",
  sessionId = "",
): EndedRun => ({
  events: [{ type: "error", category, detail }, unstarted("error", sessionId)],
});
