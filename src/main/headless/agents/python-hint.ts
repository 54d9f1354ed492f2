import { createPythonFailureTracker } from "@app/shared/runs/python-failure";
import type { AgentRunner } from "./runner.ts";
import { heardRun } from "./steps/run-steps.ts";

/** The runner, which also tells of each failed Python command: perhaps there is no Python. */
export const withPythonHint = (runner: AgentRunner, onFailure: () => void): AgentRunner => ({
  ...runner,
  start(options) {
    const tracker = createPythonFailureTracker();
    return heardRun(runner.start(options), {
      event(event) {
        if (tracker.observe(event)) onFailure();
      },
    });
  },
});
