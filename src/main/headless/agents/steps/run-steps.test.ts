/*
 * Pins the order in which runThrough works its steps: options pass down from first to last, while
 * events and end callbacks come back from last to first. Each test takes a fresh setUp, whose
 * steps write all they see into one shared list, so the order across steps can be compared as a
 * whole.
 */
import type { RunOptions } from "@app/shared/runs/adapter";
import type { RunEvent } from "@app/shared/runs/run-events";
import { expect, test } from "vitest";
import { eventsOf, fakeAdapters, finished } from "../testing/fake-run.ts";
import { refusedRun, runThrough } from "./run-steps.ts";
import type { RunStep } from "./run-steps.ts";

const options: RunOptions = {
  provider: "claude",
  profileId: "x",
  role: "builder",
  access: "edit",
  cwd: "p",
  prompt: "",
};

function setUp() {
  const done: string[] = [];
  const { adapters, started } = fakeAdapters([{ type: "compacted" }, finished]);
  // Makes a step that leaves a trace in three places: the events heard, the ending, and its name
  // added to the prompt. The name "deaf" matters, as only that step swallows "compacted" by
  // returning null.
  const step =
    (name: string, fails = false): RunStep =>
    (order, run) => {
      run.hear((event) => {
        done.push(`${name} hears ${event.type}`);
        return name === "deaf" && event.type === "compacted" ? null : event;
      });
      run.atEnd(() => {
        // Noted before the throw, so a failing end still shows in the list.
        done.push(`${name} ends`);
        if (fails) throw new Error(name);
      });
      return { ...order, prompt: order.prompt + name };
    };
  const run = (...steps: readonly RunStep[]) =>
    runThrough(options, steps, (ready) => adapters.claude.startRun(ready));
  return { done, started, step, run };
}

test("events come up through the steps, and each gives back what it took", async () => {
  const { done, started, step, run } = setUp();
  const told: RunEvent[] = [];
  const failing = async () => {
    for await (const event of run(step("a"), step("deaf", true), step("c"))) told.push(event);
  };
  // The failure comes out only after the events were delivered, and step "a" still gets its end
  // afterwards.
  await expect(failing).rejects.toThrow("deaf");
  // The prompt starts empty and grows by each name in turn: "a", "adeaf", "adeafc". Only the
  // finish is told, because "deaf" held back the other event before "a" could hear it.
  expect([started[0]!.prompt, told]).toEqual(["adeafc", [finished]]);
  expect(done).toEqual([
    "c hears compacted",
    "deaf hears compacted",
    "c hears run_finished",
    "deaf hears run_finished",
    "a hears run_finished",
    "c ends",
    "deaf ends",
    "a ends",
  ]);
});

test("a refusal ends the run there, and the steps before it hear of it", async () => {
  const { done, started, step, run } = setUp();
  const refused = refusedRun("no");
  expect(await eventsOf(run(step("a"), () => refused, step("c")))).toEqual(refused.events);
  // Nothing was started and "c" left no trace, while "a" hears both events of the refusal and
  // still ends.
  expect([started, done]).toEqual([[], ["a hears error", "a hears run_finished", "a ends"]]);
});
