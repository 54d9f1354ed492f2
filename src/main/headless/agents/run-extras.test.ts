/*
 * Covers the smaller helpers around a run: modes, context times, the Codex sandbox, machine slots,
 * the Google setting and the Python hint. Most tests build one helper with fake ports and walk it
 * through a sequence, so the later expectations depend on the earlier calls. Those that need real
 * files share one temporary folder, made afresh for each test.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { SafetyPreset } from "@app/shared/ipc/settings";
import type { RunOptions } from "@app/shared/runs/adapter";
import type { RunEvent } from "@app/shared/runs/run-events";
import { createPythonFailureTracker } from "@app/shared/runs/python-failure";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createFileStore } from "../files/file-store.ts";
import { createCodexWindowsSandbox } from "./codex-sandbox.ts";
import { tapContext } from "./steps/context-time.ts";
import { readGoogleConfig } from "./google-config.ts";
import { createMachineSlots, withMachineSlots } from "./steps/machine-slots.ts";
import { createRunModes } from "./run-modes.ts";
import { eventsOf, fakeAdapters, finished, lineLog } from "./testing/fake-run.ts";

let dir = "";
beforeEach(() => void (dir = mkdtempSync(join(tmpdir(), "run-extras-"))));
afterEach(() => rmSync(dir, { recursive: true, force: true }));

const options: RunOptions = {
  provider: "antigravity",
  profileId: "x",
  role: "builder",
  access: "edit",
  cwd: ".",
  prompt: "",
};

test("a task keeps its modes, and comes back from a plan to where it was", async () => {
  let preset: SafetyPreset = "safe";
  const modes = createRunModes({ preset: async () => preset });
  const on = ["p", "t", "claude"] as const;
  expect(await modes.read(...on)).toEqual({ runMode: "manual", gen: 0 });
  // The preset is asked for at each call, so the change shows at once: antigravity now starts in
  // "auto" and not in its safe "default".
  preset = "balanced";
  expect(await modes.start("antigravity")).toBe("auto");
  await modes.set(...on, "acceptEdits");
  await modes.set(...on, "plan");
  // Generation 2 matches after two changes, so this counts as the third. Choosing plan while
  // already in plan keeps acceptEdits as the way back; otherwise the task would return to plan
  // itself.
  await modes.set(...on, "plan", 2);
  expect(await modes.read(...on)).toEqual({ runMode: "plan", gen: 3, planReturn: "acceptEdits" });
  // The caller still believes in generation 2 while the task is at 3, so nothing is written and
  // the current state comes back marked stale.
  expect(await modes.set(...on, "auto", 2)).toMatchObject({ runMode: "plan", stale: true });
  expect(await modes.leavePlan(...on)).toEqual({
    runMode: "acceptEdits",
    gen: 4,
    from: "plan",
    left: true,
  });
  // Leaving a plan twice is harmless: the second call changes nothing and the generation stays at
  // 4.
  expect(await modes.leavePlan(...on)).toMatchObject({ gen: 4, left: false });
  await modes.set("p", "t", "codex", "readOnly");
  await modes.set("p", "t", "codex", "plan");
  // The generation belongs to the task and not to the tool: Codex goes on from Claude's 4 to 5, 6
  // and 7. Codex also does not go back to readOnly after a plan, but to "default".
  expect(await modes.leavePlan("p", "t", "codex")).toMatchObject({ runMode: "default", gen: 7 });
  // Modes are checked against the tool's own list, and Claude has none called fullAccess.
  await expect(modes.set(...on, "fullAccess")).rejects.toThrow("run_modes_unknown_mode");
});

test("a figure of the context tells when it was taken", async () => {
  const events: readonly RunEvent[] = [
    { type: "context", usedTok: 9 },
    { type: "context", usedTok: 9, at: "2026-06-01T00:00:00Z" },
  ];
  // A clock fixed at 0 gives the 1970 time. The second event already has a time and keeps it.
  const adapter = tapContext(fakeAdapters(events).adapters.antigravity, () => 0);
  expect(await eventsOf(adapter.startRun(options))).toEqual([
    { type: "context", usedTok: 9, at: "1970-01-01T00:00:00.000Z" },
    events[1],
  ]);
});

test("Codex gets the sandbox that works, unless the user has chosen one", async () => {
  let trials = 0;
  const config = join(dir, "config.toml");
  const { log, lines } = lineLog();
  const sandbox = createCodexWindowsSandbox({
    os: "win",
    env: {},
    home: dir,
    log,
    probe: {
      dir: join(dir, "probes"),
      run: async (_profile, folder) => {
        trials++;
        // A probe that throws leaves no lasting answer, so the next decide tries again.
        if (trials === 1) throw new Error("x");
        writeFileSync(join(folder, "probe.txt"), "ok");
        return 0;
      },
    },
  });
  const profile = { id: "p", provider: "codex", mode: "login", folder: dir } as const;
  const decide = () => sandbox.decide(profile);
  expect(await decide()).toBe(true);
  // Two questions at once share one probe. That makes two trials in all, the failed one included,
  // and the probe folders are removed afterwards.
  expect(await Promise.all([decide(), decide()])).toEqual(["mxc", "mxc"]);
  expect([trials, readdirSync(join(dir, "probes"))]).toEqual([2, []]);
  // The first three texts are different TOML spellings of a sandbox the user has set. The last two
  // cannot be read: one is broken syntax, the other a latin1 byte that is not valid UTF-8. Each
  // gives false, although a probe has already succeeded, so the file is looked at again every
  // time.
  for (const text of [
    '[windows]\nsandbox="x"',
    "windows.sandbox=1",
    "windows={sandbox=1}",
    "[[",
    "\u00ff",
  ]) {
    writeFileSync(config, text, text === "\u00ff" ? "latin1" : "utf8");
    expect([text, await decide()]).toEqual([text, false]);
  }
  expect(lines.filter((line) => line.includes("skipped malformed"))).toHaveLength(2);
  // A windows table without a sandbox key is no choice by the user, so the stalled report decides
  // the answer.
  writeFileSync(config, "[windows]\nother=1");
  sandbox.stalled(profile);
  expect(await decide()).toBe("unelevated");
  expect(await createCodexWindowsSandbox({ os: "mac", env: {}, home: dir }).decide(profile)).toBe(
    false,
  );
});

test("two runs at a time, on the whole computer; dead holders are passed over", async () => {
  const slotsOf = (pid: number) =>
    createMachineSlots({
      dir,
      files: createFileStore(),
      // Process 99 counts as dead; 1 and 2 count as alive.
      isAlive: (each) => each < 50,
      pid,
      pollMs: 1,
    });
  // Both slots look taken, but one holder is dead and the other file is not valid JSON. Each can
  // therefore be taken over, and the third attempt gets null.
  writeFileSync(join(dir, "slot-0.lock"), '{"pid":99}\n');
  writeFileSync(join(dir, "slot-1.lock"), "{");
  const [mine, other] = [slotsOf(1), slotsOf(2)];
  const first = await mine.tryAcquire();
  expect(await other.tryAcquire()).not.toBeNull();
  expect([await mine.tryAcquire(), readdirSync(dir)]).toEqual([
    null,
    ["slot-0.lock", "slot-1.lock"],
  ]);

  const { adapters, started } = fakeAdapters();
  const adapter = withMachineSlots(adapters.antigravity, mine);
  // Both slots are held, so this run is still waiting when it is interrupted. It ends without a
  // session id and without starting the tool.
  const stopped = adapter.startRun(options);
  const ended = eventsOf(stopped);
  await stopped.interrupt();
  expect(await ended).toEqual([{ type: "run_finished", status: "interrupted", sessionId: "" }]);
  const waiting = eventsOf(adapter.startRun(options));
  expect(started).toEqual([]);
  // Frees a slot for the waiting run, which polls every millisecond and then starts.
  await first!.release();
  expect(await waiting).toEqual([finished]);
  // A slot that cannot be released must not spoil a run that has finished.
  const stuck = { ...mine, acquire: async () => ({ release: () => Promise.reject(new Error()) }) };
  expect(await eventsOf(withMachineSlots(adapters.antigravity, stuck).startRun(options))).toEqual([
    finished,
  ]);
  // The waiting run gave its slot back at its end; slot-1 is still held by the other process.
  // clear then removes that file too, whoever holds it.
  expect(readdirSync(dir)).toEqual(["slot-1.lock"]);
  await mine.clear();
  expect(readdirSync(dir)).toEqual([]);
});

// Only a missing file or the boolean true gives the empty config. A string, a key in the wrong
// case, a byte order mark, an array or broken JSON all switch the plans off.
test.each([
  [null, {}],
  ['{"googleSubscriptionEnabled":true}', {}],
  ['{"googleSubscriptionEnabled":false}', { googleSubscriptionEnabled: false }],
  ['{"googleSubscriptionEnabled":"false"}', { googleSubscriptionEnabled: false }],
  ['{"googlesubscriptionenabled":true}', { googleSubscriptionEnabled: false }],
  ["\ufeff{}", { googleSubscriptionEnabled: false }],
  ["[]", { googleSubscriptionEnabled: false }],
  ["{", { googleSubscriptionEnabled: false }],
])("Google plans with the settings %j", (text, config) => {
  const file = join(dir, "config.json");
  if (text !== null) writeFileSync(file, text);
  expect(readGoogleConfig(file, lineLog().log)).toEqual(config);
});

// Quoted paths with spaces, the py launcher and versioned names count as Python, but pytest does
// not. A read between the command and the result means that the failure is not the command's.
test.each([
  ['"C:\\Py dir\\python.exe" x.py', "text_delta", true],
  ["py -3 x.py", "text_delta", true],
  ["/usr/bin/Python3.12 x", "text_delta", true],
  ["pytest", "text_delta", false],
  ["python x.py", "read", false],
])("a failed %s after a %s tells of Python: %s", (target, between, expected) => {
  const tracker = createPythonFailureTracker();
  tracker.observe({ type: "tool_call", kind: "command", target });
  tracker.observe(
    between === "read"
      ? { type: "tool_call", kind: "read", target: "a" }
      : { type: "text_delta", text: "…" },
  );
  expect(tracker.observe({ type: "tool_result", ok: false })).toBe(expected);
  // One command is told of at most once, so a second failed result gives false.
  expect(tracker.observe({ type: "tool_result", ok: false })).toBe(false);
});
