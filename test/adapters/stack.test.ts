/*
 * Sends runs through the whole stack and checks how often the user was asked, whether the tool got
 * to build its file, and what stays on disk afterwards. World and stack are shared, so a rule
 * remembered in one run holds for the later ones, and the steps of the first test depend on their
 * order.
 */
import { existsSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { ProviderId } from "@app/shared/runs/run-events";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createStack } from "./stack.ts";
import type { UserAnswer } from "./stack.ts";
import { collect, createWorld } from "./world.ts";
import type { World } from "./world.ts";

let world: World;
let stack: Awaited<ReturnType<typeof createStack>>;
/**
 * Read anew at every question through the closure given to `createStack`, so a test sets it just
 * before the run that it's meant for.
 */
let answer: UserAnswer = { allow: true };
beforeAll(async () => {
  world = createWorld();
  stack = await createStack(world, { preset: "safe", answer: () => answer });
});
afterAll(() => world.remove());

/**
 * Tells whether the run made the file and deletes it, so the next run can't be credited with an
 * old one.
 */
const built = () => {
  const file = join(world.project, "built.txt");
  const found = existsSync(file);
  rmSync(file, { force: true });
  return found;
};
const run = async (provider: ProviderId, runMode: string) => {
  // `stack.asked` grows over the whole file; the difference before and after gives the questions
  // of this run alone.
  const before = stack.asked.length;
  const events = await collect(stack.start(world.options(provider, "[[build]]", { runMode })));
  return { asked: stack.asked.length - before, built: built(), end: events.at(-1) };
};

test("a risky step asks, and once remembered passes unasked, whichever tool takes it", async () => {
  const success = expect.objectContaining({ status: "success" });
  answer = { allow: false };
  expect(await run("claude", "manual")).toEqual({ asked: 1, built: false, end: success });
  answer = { allow: true, remember: true };
  expect(await run("claude", "manual")).toEqual({ asked: 1, built: true, end: success });
  // The user would refuse now, so `asked: 0` with `built: true` can only come from the remembered
  // rule. The antigravity run after it passes by the same rule.
  answer = { allow: false };
  expect(await run("claude", "manual")).toEqual({ asked: 0, built: true, end: success });
  expect(await run("antigravity", "default")).toEqual({ asked: 0, built: true, end: success });
  expect(stack.asked[0]).toMatchObject({ tool: "Bash", class: "inside" });
});

test("no run leaves its lock, its bridge or its slot behind", async () => {
  answer = { allow: true };
  const stopped = stack.start(world.options("antigravity", "[[deaf]]", { runMode: "auto" }));
  // Interrupting without a `break` keeps the loop reading until the stream ends, so the run has
  // cleaned up before the next one starts.
  for await (const event of stopped) if (event.type === "text_delta") await stopped.interrupt();
  await collect(stack.start(world.options("codex", "[[child]]", { timeoutMs: 60_000 })));
  const left = readdirSync(world.project).filter((name) => name.startsWith(".project-lock"));
  expect(left).toEqual([]);
  expect(readdirSync(join(world.root, "data", "agy-slots"))).toEqual([]);
});
