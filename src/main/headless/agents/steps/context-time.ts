import type { Adapter } from "@app/shared/runs/adapter";
import { withSteps } from "./run-steps.ts";
import type { RunStep } from "./run-steps.ts";

/** Has the run also tell when the model's context was how full. */
export const timeContext =
  (now: () => number = Date.now): RunStep =>
  (options, run) => {
    run.hear((event) =>
      event.type === "context" ? { at: new Date(now()).toISOString(), ...event } : event,
    );
    return options;
  };

export const tapContext = (adapter: Adapter, now?: () => number): Adapter =>
  withSteps(adapter, timeContext(now));
