import type { RunHandle } from "@app/shared/runs/adapter";
import { createPythonFailureTracker } from "@app/shared/runs/python-failure";
import type { RunEvent } from "@app/shared/runs/run-events";
import type { AgentRunner } from "./runner.ts";

/** The runner, which also tells of each failed Python command: perhaps there is no Python. */
export function withPythonHint(runner: AgentRunner, onFailure: () => void): AgentRunner {
  return {
    ...runner,
    start(options) {
      const run = runner.start(options);
      return {
        [Symbol.asyncIterator]: () => watched(run, onFailure),
        interrupt: () => run.interrupt(),
      };
    },
  };
}

async function* watched(run: RunHandle, onFailure: () => void): AsyncGenerator<RunEvent> {
  const tracker = createPythonFailureTracker();
  for await (const event of run) {
    if (tracker.observe(event)) onFailure();
    yield event;
  }
}
