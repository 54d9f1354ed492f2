import type { Adapter, RunHandle } from "@app/shared/runs/adapter";
import type { RunEvent } from "@app/shared/runs/run-events";
import { tapRunsOf } from "./run-steps.ts";

/** The adapter, whose runs also tell when the model's context was how full. */
export const tapContext = (adapter: Adapter, now: () => number = Date.now): Adapter =>
  tapRunsOf(adapter, (run) => tapped(run, now));

async function* tapped(run: RunHandle, now: () => number): AsyncGenerator<RunEvent> {
  for await (const event of run)
    yield event.type === "context" ? { at: new Date(now()).toISOString(), ...event } : event;
}
