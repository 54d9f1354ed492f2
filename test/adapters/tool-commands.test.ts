/*
 * Checks the short commands that ask a tool for its version, login and usage, and what comes of
 * them when the tool fails, hangs or can't be killed. In the version and timeout cases the caller
 * gets null, not an exception, while a run whose tool can't be ended still closes its stream and
 * then throws. The shared world has claude logged out and codex with 61 percent used. The table of
 * versions overwrites the shared claude program for good, so it must come after the first test,
 * which needs the scripted one.
 */
import { chmodSync, writeFileSync } from "node:fs";
import {
  readAgyUsage,
  readClaudeUsage,
  readCodexRateLimits,
  runToolCommand,
} from "@app/adapters/tool-commands";
import { isPidAlive } from "@app/platform/process-probe";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ToolName } from "../tools/tools-folder.ts";
import { createWorld } from "./world.ts";
import type { World } from "./world.ts";

let world: World;
beforeAll(() => {
  world = createWorld({ accounts: { claude: { loggedIn: false }, codex: { used: [61, 8] } } });
});
afterAll(() => world.remove());

/** Puts a program of our own in the tool's place. */
function replace(place: World, tool: ToolName, script: string): void {
  // The shebang line hands the script to the `node` found on PATH, and the execute bit set next
  // lets the file be started by its own path.
  writeFileSync(place.tools.programs[tool], `#!/usr/bin/env node\n${script}\n`);
  chmodSync(place.tools.programs[tool], 0o755);
}

const claude = { id: "claude", provider: "claude", mode: "login" } as const;
const codex = { id: "codex", provider: "codex", mode: "login" } as const;
const agy = { id: "antigravity", provider: "antigravity", mode: "subscription" } as const;

test("the tools tell version, login and usage, each for its account", async () => {
  expect(await world.adapter("claude").version()).toBe("2.1.356 (Claude Code)");
  expect(await world.adapter("claude").authStatus(claude)).toEqual({ state: "logged_out" });
  expect(await world.adapter("antigravity").authStatus(agy)).toEqual({ state: "logged_in" });
  // Picks the note of the call whose arguments are exactly `auth status`, to show that the
  // account's own folder reached the tool's environment.
  const status = world.tools.notes().find((note) => note.call?.join(" ") === "auth status");
  expect(status?.env?.CLAUDE_CONFIG_DIR).toBe(world.home("claude"));

  expect(await readClaudeUsage(claude, world.deps)).toContain("Current session: 12% used · resets");
  expect(await readAgyUsage(agy, world.deps)).toContain('"remaining_fraction"');
  const limits = await readCodexRateLimits(codex, world.deps);
  // The answer holds several lines of JSON; the last one is the reply to request 2, which carries
  // the limits.
  expect(JSON.parse(limits!.split("\n").at(-1)!)).toMatchObject({
    id: 2,
    result: { rateLimits: { primary: { usedPercent: 61 } } },
  });
});

test("an account on a key is logged in as far as its key is stored", async () => {
  world.addAccount({ id: "key", provider: "codex", mode: "apiKey" });
  const profile = { id: "key", provider: "codex", mode: "apiKey" } as const;
  expect(await world.adapter("codex").authStatus(profile)).toEqual({ state: "logged_in" });
});

test.each([
  ["prints blank lines first", 'console.log("\\n  1.2.3  ")', "1.2.3"],
  ["fails", 'console.log("1.2.3"); process.exitCode = 1', null],
  ["says nothing", "", null],
])("a tool that %s", async (_name, script, version) => {
  replace(world, "claude", script);
  expect(await world.adapter("claude").version()).toBe(version);
});

test("a command that hangs or never answers is ended in time", async () => {
  const fresh = createWorld();
  // The id is the text "2" and not the number 2, so this line must not pass for the reply. The
  // interval keeps the process alive, which leaves the time limit as the only way out.
  replace(fresh, "codex", 'console.log("{\\"id\\":\\"2\\"}"); setInterval(() => {}, 1000)');
  // `runToolCommand` takes its limit of 300 ms from here, while `readCodexRateLimits` is handed
  // its own as the last argument.
  const deps = { ...fresh.deps, toolTimeoutMs: 300 };
  expect(await runToolCommand("codex", ["--version"], {}, deps)).toBeNull();
  expect(await readCodexRateLimits(codex, deps, 300)).toBeNull();

  // Plays a kill that fails, so the command must still return although its process lives on.
  const stuck = () => Promise.reject(new Error("kill_tree_failed:orphans"));
  const children: number[] = [];
  const platform = {
    ...fresh.platform,
    spawn: (request: Parameters<typeof fresh.platform.spawn>[0]) => {
      const child = fresh.platform.spawn(request);
      // The pids are noted because the replaced `killTree` ends nothing; the test has to kill
      // these processes itself.
      children.push(child.pid!);
      return { ...child, killTree: stuck };
    },
  };
  expect(await readCodexRateLimits(codex, { ...deps, platform }, 300)).toBeNull();
  for (const pid of children) process.kill(pid, "SIGKILL");
  // A killed process may take a moment to disappear, hence the polling.
  await expect.poll(() => children.some(isPidAlive)).toBe(false);
  expect(fresh.logged).toContainEqual(expect.objectContaining({ event: "adapters.kill_failed" }));
  fresh.remove();
});

test("a run whose tree can't be ended still ends", async () => {
  const fresh = createWorld();
  let pid = 0;
  const platform = {
    ...fresh.platform,
    spawn: (request: Parameters<typeof fresh.platform.spawn>[0]) => {
      const child = fresh.platform.spawn(request);
      pid = child.pid!;
      return { ...child, killTree: () => Promise.reject(new Error("kill_tree_failed:1")) };
    },
  };
  // The tool doesn't finish by itself, so the limit of 500 ms is what leads to the failing kill.
  const options = fresh.options("claude", "[[deaf]]", { timeoutMs: 500 });
  const told: unknown[] = [];
  // Reads by hand instead of with `collect`, which would lose the events already read when the
  // stream throws.
  const read = async (): Promise<void> => {
    for await (const event of fresh.adapter("claude", { platform }).startRun(options))
      told.push(event);
  };
  await expect(read()).rejects.toThrow("kill_tree_failed:1");
  // The closing event has to arrive before the error does, so a reader learns how the run ended in
  // either case.
  expect(told.at(-1)).toMatchObject({ type: "run_finished", status: "error" });
  process.kill(pid, "SIGKILL");
  fresh.remove();
});
