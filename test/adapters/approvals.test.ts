import { existsSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { approvals } from "./approvals.ts";
import { collect, createWorld } from "./world.ts";
import type { World } from "./world.ts";

let world: World;
beforeAll(() => {
  world = createWorld();
});
afterAll(() => world.remove());

test.each([
  ["allows", true],
  ["refuses", false],
])("Claude Code asks over the real pipe, and the user %s", async (_name, allow) => {
  const bridge = await approvals(() => ({ allow }));
  const fresh = createWorld();
  const options = fresh.options("claude", "[[command]]", {
    runMode: "manual",
    permissionArgs: bridge.claudeArgs("manual"),
  });
  const events = await collect(fresh.adapter("claude").startRun(options));
  expect(bridge.asked).toMatchObject([
    { tool_name: "Bash", input: { description: "Work out the answer" } },
  ]);
  expect(existsSync(join(fresh.project, "made.txt"))).toBe(allow);
  expect(events).toContainEqual({ type: "tool_result", ok: allow });
  expect(events.at(-1)).toMatchObject({ status: "success" });
  bridge.close();
  fresh.remove();
});

test("a question reaches the user, and the answer the AI", async () => {
  const bridge = await approvals(() => ({ allow: true, answers: { "Which colour?": "Blue" } }));
  const options = world.options("claude", "[[question]]", {
    runMode: "auto",
    permissionArgs: bridge.claudeArgs("auto"),
  });
  const events = await collect(world.adapter("claude").startRun(options));
  expect(events).toContainEqual({ type: "text_delta", text: "Your colour is Blue." });
  bridge.close();
});

test("a plan changes nothing before it is approved", async () => {
  const plan = async (allow: boolean) => {
    const fresh = createWorld();
    const bridge = await approvals(() => ({ allow }));
    const options = fresh.options("claude", "Sell more tea", {
      runMode: "plan",
      permissionArgs: bridge.claudeArgs("plan"),
    });
    const events = await collect(fresh.adapter("claude").startRun(options));
    const edits = events.filter((event) => event.type === "tool_call" && event.kind === "edit");
    const written = existsSync(join(fresh.project, "notes.md"));
    bridge.close();
    fresh.remove();
    return { asked: bridge.asked.map((one) => one.tool_name), edits: edits.length, written };
  };
  expect(await plan(false)).toEqual({ asked: ["ExitPlanMode"], edits: 0, written: false });
  expect(await plan(true)).toEqual({ asked: ["ExitPlanMode", "Write"], edits: 1, written: true });
});

test.each([
  ["allows", true],
  ["refuses", false],
])("Antigravity asks over its protocol, and the user %s", async (_name, allow) => {
  const fresh = createWorld();
  const bridge = await approvals(() => ({ allow }));
  const { agyApproval } = bridge;
  const options = fresh.options("antigravity", "[[command]]", { agyApproval, runMode: "auto" });
  const events = await collect(fresh.adapter("antigravity").startRun(options));
  expect(bridge.asked).toEqual([
    { tool_name: "PowerShell", input: { command: expect.stringContaining("made.txt") } },
  ]);
  expect(existsSync(join(fresh.project, "made.txt"))).toBe(allow);
  expect(events.at(-1)).toMatchObject({ type: "run_finished", status: "success" });
  const modes = fresh.tools.notes().filter((note) => note.heard === "session/set_mode");
  expect(modes).toMatchObject([{ params: { modeId: "auto" } }]);
  bridge.close();
  fresh.remove();
});

test("an Antigravity that changed since its mode was chosen is not started", async () => {
  const bridge = await approvals(() => ({ allow: true }));
  const agyApproval = { ...bridge.agyApproval, confirmVersion: () => Promise.resolve(false) };
  const options = world.options("antigravity", "[[hello]]", { agyApproval });
  expect(await collect(world.adapter("antigravity").startRun(options))).toEqual([
    { type: "error", category: "cli_crashed", detail: "agy_changed" },
    { type: "run_finished", status: "error", sessionId: "" },
  ]);
  bridge.close();
});
