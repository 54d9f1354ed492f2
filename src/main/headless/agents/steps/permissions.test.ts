/*
 * Checks which runs get an approval bridge, how its life encloses that of the tool, and which runs
 * are refused before a tool starts. `setUp` puts fake adapters and one fake bridge behind the real
 * permission step. The bridge, the approvals and the tool all write to the same `steps` list, so
 * one comparison shows their order.
 */
import type { RunOptions } from "@app/shared/runs/adapter";
import { expect, test } from "vitest";
import type { ApprovalBridge } from "../../../approval/bridge.ts";
import { eventsOf, fakeAdapters, finished, lineLog } from "../testing/fake-run.ts";
import { agyTestedCheck, withPresets } from "./permissions.ts";
import type { BridgeRequest, PresetDeps } from "./permissions.ts";

/**
 * The tests spread their own options over this run. Its folder differs from "/project", so a
 * mix-up of the working folder and the rules' folder would show.
 */
const claude: RunOptions = {
  provider: "claude",
  profileId: "x",
  role: "builder",
  access: "edit",
  cwd: "/copy",
  prompt: "x",
};

function setUp(more: Partial<PresetDeps> = {}, startFails = false) {
  const steps: string[] = [];
  const requests: BridgeRequest[] = [];
  const { log, lines } = lineLog();
  // The body of a generator runs only when its events are read, so "run" marks the tool at work,
  // not merely created.
  const fake = fakeAdapters(async function* () {
    steps.push("run");
    yield finished;
  });
  const bridge: ApprovalBridge = {
    token: "t",
    pipe: "p",
    start: async () => {
      // Thrown before the step is noted, so a failed start leaves no "start" in the list. The code
      // is what the log line shows later.
      if (startFails) throw Object.assign(new Error("x"), { code: "EACCES" });
      steps.push("start");
    },
    answer: async () => false,
    pending: () => [],
    announcePending: () => {},
    claudeArgs: (exe, script) => [
      "--mcp-config",
      `{${exe} ${script}}`,
      "--permission-prompt-tool",
      "ask",
    ],
    close: async () => void steps.push("close"),
  };
  const adapters = withPresets(
    fake.adapters,
    {
      // Answers under which a run gets its bridge; `more` is spread after them and can replace
      // each one.
      preset: async () => "balanced",
      approvals: { add: () => void steps.push("add"), remove: () => void steps.push("remove") },
      newBridge: (request) => {
        requests.push(request);
        return bridge;
      },
      approvalScript: () => ({ exe: "node", script: "approver.mjs" }),
      agyAsks: async () => true,
      log,
      ...more,
    },
    () => "run-1",
    "/project",
  );
  return { ...fake, adapters, steps, requests, lines };
}

/**
 * The bridge listens and is registered before the tool can ask, and is taken off the list before
 * it closes.
 */
const whole = ["start", "add", "run", "remove", "close"];

// Null in the last place means that no bridge is requested at all: for reading runs, for Codex,
// and for Antigravity with a JSON schema.
test.each<readonly [Partial<RunOptions>, readonly string[], object | null]>([
  [
    { runMode: "manual" },
    whole,
    { plan: false, askAll: true, cwd: "/copy", rulesRoot: "/project" },
  ],
  [{ runMode: "plan" }, whole, { plan: true, askAll: false }],
  [{}, whole, { plan: false, askAll: false }],
  [{ access: "read-only" }, ["run"], null],
  [{ provider: "codex" }, ["run"], null],
  [{ provider: "antigravity", runMode: "default" }, whole, { plan: false, askAll: true }],
  [{ provider: "antigravity", jsonSchemaPath: "s" }, ["run"], null],
])(
  "a run with %j asks over a bridge that lives as long as it does",
  async (options, expected, request) => {
    const { adapters, steps, requests, started } = setUp();
    const run = { ...claude, ...options };
    // Goes through `resume`, while the tests below use `startRun`, so both ways in are covered.
    expect(await eventsOf(adapters[run.provider].resume("s", run))).toEqual([finished]);
    expect(steps).toEqual(expected);
    // Only the fields that a row names are compared; the folders are checked in the first row
    // alone.
    expect(requests).toEqual(request ? [expect.objectContaining(request)] : []);
    // Antigravity gets the bridge's pipe as an option of the run, where Claude Code gets
    // arguments.
    expect(started[0]!.agyApproval?.pipe).toBe(
      run.provider === "antigravity" && request ? "p" : undefined,
    );
  },
);

// The same missing script gives a different detail for a plan than for another mode.
test.each<readonly [string, Partial<RunOptions>, Partial<PresetDeps>, string]>([
  [
    "a mode without a script to ask with",
    { runMode: "auto" },
    { approvalScript: () => null },
    "run_mode_unavailable",
  ],
  ["a plan without one", { runMode: "plan" }, { approvalScript: () => null }, "plan_unavailable"],
  ["an unknown mode", { runMode: "x" }, {}, "run_mode_unavailable"],
  ["no mode where one is required", {}, { modeRequired: true }, "run_mode_unavailable"],
  [
    "a mode for a run that only reads",
    { access: "read-only", runMode: "auto" },
    {},
    "run_mode_unavailable",
  ],
  [
    "a mode of the other access",
    { provider: "codex", runMode: "readOnly" },
    {},
    "bad_permission_args",
  ],
])("%s starts no tool", async (_case, options, deps, detail) => {
  const { adapters, started, steps } = setUp(deps);
  const run = { ...claude, ...options };
  expect(await eventsOf(adapters[run.provider].startRun(run))).toEqual([
    { type: "error", category: "unknown", detail },
    { type: "run_finished", status: "error", sessionId: "" },
  ]);
  // No bridge was opened either: the refusal comes before any of that work.
  expect([started, steps]).toEqual([[], []]);
});

test("a bridge that fails leaves a run without a mode to the tool's own care", async () => {
  const { adapters, started, steps, lines } = setUp({}, true);
  await eventsOf(adapters.claude.startRun(claude));
  expect(started[0]!.permissionArgs).not.toContain("--mcp-config");
  // The failed bridge is closed before the tool runs, and was never added to the approvals.
  expect([steps, lines]).toEqual([["close", "run"], ["approval_bridge_failed EACCES"]]);
});

test("an Antigravity that we do not know is not asked for anything", async () => {
  const { log, lines } = lineLog();
  // The tool reports 1.6.0 and only 1.5.21 is in the set, so the check says no.
  const agyAsks = agyTestedCheck(new Set(["1.5.21"]), async () => "1.6.0", log);
  const { adapters, started, steps } = setUp({ agyAsks });
  await eventsOf(adapters.antigravity.startRun({ ...claude, provider: "antigravity" }));
  expect(started[0]).not.toHaveProperty("agyApproval");
  // The bridge is already open and registered when the answer comes. It is undone first, so "run"
  // stands last here and not in the middle.
  expect([steps, lines]).toEqual([
    ["start", "add", "remove", "close", "run"],
    ["agy_acp_untested_version 1.6.0"],
  ]);
});

test("an interrupt before the tool starts closes the bridge", async () => {
  const { adapters, started, steps } = setUp();
  const run = adapters.claude.startRun(claude);
  await run.interrupt();
  expect(await eventsOf(run)).toEqual([
    { type: "run_finished", status: "interrupted", sessionId: "" },
  ]);
  // The steps went as far as the open bridge and were undone again; "run" is missing because no
  // adapter was started.
  expect([started, steps]).toEqual([[], ["start", "add", "remove", "close"]]);
});
