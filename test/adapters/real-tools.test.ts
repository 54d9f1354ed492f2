/**
 * The real `claude` and `codex` against small model servers on the loopback address. They run wherever
 * CLAUDE and CODEX name the programs; `scripts/real-tools.mjs` installs them and tells the two.
 */
import { execFileSync, spawn } from "node:child_process";
import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join, relative } from "node:path";
import { isRunEvent } from "@app/shared/runs/run-events";
import type { ProviderId, RunEvent } from "@app/shared/runs/run-events";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { approvals } from "./approvals.ts";
import { collect, createWorld } from "./world.ts";
import type { World } from "./world.ts";

const { CLAUDE, CODEX } = process.env;
const REAL: readonly ProviderId[] = ["claude", "codex"];
/** Codex can't build its sandbox inside the system's temporary folder, where this checkout may lie. */
const CHECKOUT = join(import.meta.dirname, "..", "..");
const OUTSIDE = relative(tmpdir(), CHECKOUT).startsWith("..") ? CHECKOUT : homedir();
const BASE = join(OUTSIDE, ".cache", "real-runs");

const servers: ChildProcess[] = [];
const urls: Partial<Record<ProviderId, string>> = {};
let programs = "";
let world: World;

async function startServer(script: string, scenarios: string): Promise<string> {
  const folder = join(import.meta.dirname, "model-servers");
  const server = spawn(process.execPath, [join(folder, script), join(folder, scenarios)], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  servers.push(server);
  const [line] = (await once(server.stdout, "data")) as [Buffer];
  return line.toString().trim();
}

/** Keeps the tools away from every outside host; the first line of each is our own server. */
function writeSettings(claudeSettings: object = {}): void {
  const env = {
    ANTHROPIC_BASE_URL: urls.claude,
    CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: "1",
    DISABLE_AUTOUPDATER: "1",
    IS_SANDBOX: "1",
  };
  writeFileSync(
    join(world.home("claude"), "settings.json"),
    JSON.stringify({ ...claudeSettings, env }),
  );
  writeFileSync(
    join(world.home("codex"), "config.toml"),
    `openai_base_url = "${urls.codex}/v1"
chatgpt_base_url = "${urls.codex}/backend-api/"
model = "gpt-5.6-sol"
check_for_update_on_startup = false
[features]
plugins = false
remote_plugin = false
apps = false
[analytics]
enabled = false
[feedback]
enabled = false
`,
  );
}

describe.skipIf(!CLAUDE || !CODEX)("the real tools", () => {
  beforeAll(async () => {
    mkdirSync(BASE, { recursive: true });
    programs = mkdtempSync(join(BASE, "programs-"));
    symlinkSync(CLAUDE!, join(programs, "claude"));
    symlinkSync(CODEX!, join(programs, "codex"));
    urls.claude = await startServer("messages-api.mjs", "claude.json");
    urls.codex = await startServer("responses-api.mjs", "codex.json");
  });
  afterAll(() => {
    for (const server of servers) server.kill();
    rmSync(programs, { recursive: true, force: true });
  });
  let yes: Awaited<ReturnType<typeof approvals>>;
  const free = (provider: ProviderId) =>
    provider === "claude"
      ? { runMode: "acceptEdits", permissionArgs: yes.claudeArgs("acceptEdits") }
      : {};
  beforeEach(async () => {
    yes = await approvals(() => ({ allow: true }));
    world = createWorld({}, { base: BASE, programs });
    const key = "sk-placeholder-0000";
    // The tools start login shells: what this user's own profile does there is no part of the test.
    const HOME = world.root;
    const claude = { HOME, CLAUDE_CONFIG_DIR: world.home("claude"), ANTHROPIC_API_KEY: key };
    const codex = { HOME, CODEX_HOME: world.home("codex"), CODEX_API_KEY: key };
    world.addAccount({ id: "claude", provider: "claude", mode: "apiKey", env: claude });
    world.addAccount({ id: "codex", provider: "codex", mode: "apiKey", env: codex });
    writeSettings();
  });
  afterEach(() => {
    yes.close();
    world.remove();
  });

  const note = () => existsSync(join(world.project, "note.txt"));
  const used = (events: readonly RunEvent[]) => events.find((event) => event.type === "usage");

  test.each(REAL)("%s works in the project, and its conversation goes on", async (provider) => {
    const adapter = world.adapter(provider);
    const options = world.options(provider, "[[work]] do it", free(provider));
    const events = await collect(adapter.startRun(options));
    expect(events.filter((event) => !isRunEvent(event))).toEqual([]);
    expect(events).toContainEqual({ type: "tool_call", kind: "edit", target: "note.txt" });
    expect(events).toContainEqual(expect.objectContaining({ type: "context" }));
    expect(note()).toBe(true);
    const end = events.at(-1) as Extract<RunEvent, { type: "run_finished" }>;
    expect(end.status).toBe("success");

    const fresh = await collect(adapter.startRun(world.options(provider, "[[default]] hello")));
    const again = await collect(
      adapter.resume(end.sessionId, world.options(provider, "[[default]] hi")),
    );
    expect(again.at(-1)).toEqual(end);
    expect(used(again)).toEqual(used(fresh)); // and not what the conversation had used before
  });

  test.each(REAL)("%s can't write in a read-only run", async (provider) => {
    // Neither by the user's own settings, nor in a thread that had wider rights before.
    writeSettings({
      permissions: { defaultMode: "acceptEdits", allow: ["Write", "Bash(touch *)"] },
    });
    const adapter = world.adapter(provider);
    const mode = provider === "codex" ? { runMode: "approveForMe" } : {};
    const before = await collect(adapter.startRun(world.options(provider, "[[default]] hi", mode)));
    const { sessionId } = before.at(-1) as Extract<RunEvent, { type: "run_finished" }>;
    const prompt = provider === "codex" ? "[[work]] do it" : "[[reader]] do it";
    const options = world.options(provider, prompt, { access: "read-only" });
    const events = await collect(adapter.resume(sessionId, options));
    expect(events.at(-1)).toMatchObject({ status: "success" });
    expect(
      ["note.txt", "b.txt", "c.txt"].filter((file) => existsSync(join(world.project, file))),
    ).toEqual([]);
  });

  test.each([
    ["allowed", true],
    ["refused", false],
  ])("claude waits for the user, and a step is %s", async (_name, allow) => {
    const bridge = await approvals(async () => {
      await new Promise((resolve) => setTimeout(resolve, 1_500));
      return { allow };
    });
    const more = { runMode: "manual", permissionArgs: bridge.claudeArgs("manual") };
    const run = world.adapter("claude").startRun(world.options("claude", "[[work]] do it", more));
    const events = await collect(run);
    expect(bridge.asked.map((one) => one.tool_name)).toEqual(["Write", "Bash"]);
    expect(note()).toBe(allow);
    expect(events.at(-1)).toMatchObject({ status: "success" });
    bridge.close();
  });

  test.each(REAL)("%s leaves nothing running when it is interrupted", async (provider) => {
    // Codex's sandbox numbers its processes afresh: look for the command itself.
    const isRunning = () =>
      execFileSync("ps", ["-axo", "args"]).toString().includes("sleep 60.0625");
    const run = world
      .adapter(provider)
      .startRun(world.options(provider, "[[slow]] do it", free(provider)));
    const events = collect(run);
    await expect.poll(isRunning, { timeout: 30_000 }).toBe(true);
    await run.interrupt();
    expect((await events).at(-1)).toMatchObject({ status: "interrupted" });
    expect(isRunning()).toBe(false);
  });

  test.each(REAL)("%s gives a structured result", async (provider) => {
    const jsonSchemaPath = join(world.root, "schema.json");
    const ok = { type: "boolean" };
    const schema = {
      type: "object",
      properties: { ok },
      required: ["ok"],
      additionalProperties: false,
    };
    writeFileSync(jsonSchemaPath, JSON.stringify(schema));
    const more = { jsonSchemaPath, access: "read-only" } as const;
    const run = world
      .adapter(provider)
      .startRun(world.options(provider, "[[structured]] do it", more));
    expect((await collect(run)).at(-1)).toMatchObject({
      status: "success",
      structured: { ok: true },
    });
  });

  test.each(REAL)("%s refuses a conversation it does not know", async (provider) => {
    const unknown = "11111111-2222-4333-8444-555555555555";
    const run = world.adapter(provider).resume(unknown, world.options(provider, "[[default]] hi"));
    expect(await collect(run)).toEqual([
      { type: "error", category: "cli_crashed", detail: "resume_refused" },
      { type: "run_finished", status: "error", sessionId: unknown },
    ]);
  });
});
