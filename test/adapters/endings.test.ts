import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { isPidAlive } from "@app/platform/process-probe";
import type { ProviderId, RunEvent } from "@app/shared/runs/run-events";
import { test as base } from "vitest";
import type { Scenario } from "../tools/tools-folder.ts";
import { collect, createWorld } from "./world.ts";
import type { World } from "./world.ts";

/** A command that tells its process id and then stays; the tools give it a session of its own. */
const STAY = `node -e "require('fs').writeFileSync('pid', String(process.pid)); setInterval(() => {}, 1000)"`;

const scenarios: Readonly<Record<string, Scenario>> = {
  stay: [{ say: "I begin. " }, { run: STAY }, { hang: true }],
  silent: [{ hang: true }],
  server: [{ background: 3_600 }, { say: "The shop is open on port 3000." }],
};

// Each waits for something to end, so they wait together.
const test = base.extend<{ world: World }>({
  world: async ({ task: _task }, use) => {
    const world = createWorld({ scenarios });
    await use(world);
    world.remove();
  },
}).concurrent;

const PROVIDERS: readonly ProviderId[] = ["claude", "codex", "antigravity"];
const errors = (events: readonly RunEvent[]) =>
  events.flatMap((event) => (event.type === "error" ? [`${event.category} ${event.detail}`] : []));
const toolOf = (world: World): number => world.tools.notes().find((note) => note.call)!.pid;

test.for(PROVIDERS)(
  "%s leaves nothing running when it is interrupted",
  async (provider, { world, expect }) => {
    const more = { allowedCommands: ["node"] };
    const run = world.adapter(provider).startRun(world.options(provider, "[[stay]]", more));
    const events = collect(run);
    const pidFile = join(world.project, "pid");
    const told = () => (existsSync(pidFile) ? readFileSync(pidFile, "utf8") : "");
    await expect.poll(told, { timeout: 30_000 }).not.toBe("");
    const pids = [Number(told()), toolOf(world)];
    expect(pids.map(isPidAlive)).toEqual([true, true]);
    await run.interrupt();
    expect((await events).at(-1)).toMatchObject({ type: "run_finished", status: "interrupted" });
    expect(pids.map(isPidAlive)).toEqual([false, false]);
  },
);

test.for(PROVIDERS)(
  "%s ends at its time limit, however deaf it is",
  async (provider, { world, expect }) => {
    const options = world.options(provider, "[[deaf]]", { timeoutMs: 700 });
    const events = await collect(world.adapter(provider).startRun(options));
    expect(errors(events)).toEqual(["timeout timeout_ms"]);
    expect(events.at(-1)).toMatchObject({ status: "error" });
  },
);

test.for(PROVIDERS)(
  "%s ends with the server that the AI has left behind",
  async (provider, { world, expect }) => {
    const run = world.adapter(provider).startRun(world.options(provider, "[[child]]"));
    expect((await collect(run)).at(-1)).toMatchObject({ status: "success" });
    expect(isPidAlive(world.tools.notes().find((note) => note.left)!.left!)).toBe(false);
  },
);

test("a tool that has told its result but stays is ended, and its outcome kept", async ({
  world,
  expect,
}) => {
  const run = world.adapter("claude").startRun(world.options("claude", "[[linger]]"));
  expect((await collect(run)).at(-1)).toMatchObject({ type: "run_finished", status: "success" });
  expect(isPidAlive(toolOf(world))).toBe(false);
});

test("a time limit leaves the outcome of a run that only waits for its server", async ({
  world,
  expect,
}) => {
  const options = world.options("claude", "[[server]]", { timeoutMs: 8_000 });
  const events = await collect(world.adapter("claude").startRun(options));
  expect(errors(events)).toEqual([]);
  expect(events.at(-1)).toMatchObject({ type: "run_finished", status: "success" });
});

test.for([
  ["unelevated", "timeout codex_sandbox", []],
  ["mxc", "timeout stalled", ["codex"]],
] as const)(
  "a silent Codex run in the '%s' sandbox ends as %s",
  async ([sandbox, error, told], { world, expect }) => {
    const stalled: string[] = [];
    const adapter = world.adapter("codex", {
      codexStallMs: 600,
      codexWindowsSandbox: () => Promise.resolve(sandbox),
      codexStalled: (profile) => stalled.push(profile.id),
    });
    const events = await collect(adapter.startRun(world.options("codex", "[[silent]]")));
    expect(errors(events)).toEqual([error]);
    expect(stalled).toEqual(told);
  },
);
