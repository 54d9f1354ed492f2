/** Runs of the scripted tools from the project's runner down, and what they leave behind. */
import { readFileSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { isPidAlive } from "@app/platform/process-probe";
import { PROVIDERS } from "@app/shared/runs/run-events";
import { afterEach, beforeEach, expect, test } from "vitest";
import { collect, createWorld } from "../adapters/world.ts";
import type { World } from "../adapters/world.ts";
import { createStack } from "./stack.ts";
import type { Stack } from "./stack.ts";

let world: World;
let stack: Stack;
// World and stack are made anew for each test, so notes, locks and slots start out empty.
beforeEach(async () => {
  world = createWorld();
  stack = await createStack(world);
});
afterEach(async () => {
  await stack.close();
  world.remove();
});

const soon = { timeout: 30_000 };
/**
 * Of the processes that left a note, those still alive; the pids are checked at each call.
 */
const left = () => world.tools.notes().filter(({ pid }) => isPidAlive(pid));

test.each(PROVIDERS)(
  "an interrupted run of %s frees the folder and leaves no process",
  async (provider) => {
    const runner = stack.runner();
    // Not awaited, because the run hangs until it is interrupted; the promise is picked up again
    // after that.
    const ended = collect(runner.start(world.options(provider, "[[hang]]")));
    // Waits until the tool is really running, or the checks on the lock and on processes would
    // prove nothing.
    await expect.poll(() => left().length, soon).toBeGreaterThan(0);
    expect(stack.isLocked()).toBe(true);

    // A second runner on the same folder meets the lock of the first and is turned away with an
    // error and a closing event.
    const other = await collect(stack.runner().start(world.options(provider, "[[hello]]")));
    expect(other).toMatchObject([{ detail: "project_locked" }, { status: "error" }]);

    await runner.interruptAll();
    // The stream must have ended before the lock and the processes are looked at, as the run
    // cleans up until then.
    expect((await ended).at(-1)).toMatchObject({ status: "interrupted" });
    expect([stack.isLocked(), left()]).toEqual([false, []]);
    const notes = readFileSync(join(world.project, ".app", "handoff.md"), "utf8");
    // The hand-over file names the role and how its run ended, so an interrupted step is marked to
    // be run again.
    expect(notes).toContain(`| last: builder run interrupted | next: rerun builder`);
  },
);

test("a run that waits for nobody any more gives its place on the computer back", async () => {
  const run = stack.runner().start(world.options("antigravity", "[[deaf]]", { runMode: "auto" }));
  // Lists the folder anew at each call, once while the run holds its slot and once after it.
  const slots = () => readdirSync(join(world.root, "data", "agy-slots"));
  for await (const event of run) {
    if (event.type !== "text_delta") continue;
    expect(slots()).toHaveLength(1);
    // There is no `break`, so the loop reads on to the end of the stream and the slot is free when
    // it leaves.
    await run.interrupt();
  }
  expect(slots()).toEqual([]);
});

test("a server that the AI has started does not keep the folder", async () => {
  const events = await stack.run("claude", "[[child]]", () => ({ allow: true }));
  expect(events.at(-1)).toMatchObject({ status: "success" });
  // The run has ended with success by now, so the lock must go with it and not wait for a process
  // that the tool started.
  expect(stack.isLocked()).toBe(false);
});
