/*
 * Checks how quota readings are gathered, stored and shown, and how runs hand them over. Most
 * tests build a `world`: a temporary folder, a clock moved by hand and readers that answer null
 * unless replaced. Instances from `make` share the file, so a new one shows what was really
 * stored. The last test needs no file and watches the events of faked runs instead.
 */
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Profile } from "@app/shared/persisted/files/profiles";
import type { RunEvent } from "@app/shared/runs/run-events";
import { expect, onTestFinished, test } from "vitest";
import {
  eventsOf,
  fakeAdapters,
  finished,
  lineLog,
} from "../../headless/agents/testing/fake-run.ts";
import { createQuotaSnapshots } from "./quota-snapshots.ts";
import type { QuotaSnapshotsDeps } from "./quota-snapshots.ts";
import { tapRuns } from "../../headless/agents/steps/usage.ts";

const MINUTE = 60_000;

/**
 * The provider is the part of the id before the colon: `codex:a` gives `codex`.
 */
const account = (id: string): Profile => ({
  id,
  provider: id.split(":")[0] as Profile["provider"],
  label: id,
  mode: "login",
  createdAt: "2026-01-01T00:00:00.000Z",
});

function world(deps: Partial<QuotaSnapshotsDeps> = {}) {
  const dir = mkdtempSync(join(tmpdir(), "quota-"));
  onTestFinished(() => rmSync(dir, { recursive: true, force: true }));
  const file = join(dir, "quota", "state.json");
  const clock = { now: Date.parse("2026-11-14T05:00:00Z") };
  const { lines, log } = lineLog();
  const changes = { count: 0 };
  const make = () =>
    createQuotaSnapshots({
      file,
      log,
      now: () => clock.now,
      onChange: () => {
        changes.count++;
      },
      runUsage: async () => null,
      runClaudeUsage: async () => null,
      runCodexRateLimits: async () => null,
      claudeVersion: async () => null,
      ...deps,
    });
  const stored = () => JSON.parse(readFileSync(file, "utf8")) as Record<string, unknown>;
  return { dir, file, clock, lines, changes, make, stored, quota: make() };
}

const quotaEvent = (fields: object): RunEvent => ({ type: "quota", ...fields }) as RunEvent;

test("readings add up, and tell when they last changed", async () => {
  const { quota, clock, changes, make } = world();
  const a = "claude:a";
  // 40 used becomes 60 left; 200 is out of range, and no weekly value comes of it.
  await quota.recordClaude(a, quotaEvent({ fiveHour: { usedPct: 40 }, weekly: { usedPct: 200 } }));
  clock.now += MINUTE;
  // The same reading a minute later is no change, so `at` stays at 05:00.
  await quota.recordClaude(a, quotaEvent({ fiveHour: { usedPct: 40 } }));
  expect(changes.count).toBe(1);
  expect(await make().views()).toEqual({
    [a]: { at: "2026-11-14T05:00:00.000Z", fiveHour: { leftPct: 60 } },
  });
  // Recorded at 05:01 for a reset at 05:02. The clock then reaches that moment exactly, which
  // already counts as renewed, while `at` keeps the time of the reading.
  await quota.recordClaude(a, quotaEvent({ weekly: { resetsAt: "2026-11-14T05:02:00Z" } }));
  clock.now += MINUTE;
  expect(await quota.views()).toEqual({
    [a]: { at: "2026-11-14T05:01:00.000Z", fiveHour: { leftPct: 60 }, weekly: { renewed: true } },
  });
  await quota.forget(a);
  expect(await make().views()).toEqual({});
});

test("a tool is asked once every five minutes, all Google accounts together", async () => {
  const asked: string[] = [];
  const reader = async ({ id }: Profile) => {
    asked.push(id);
    return null;
  };
  const { quota, clock } = world({ runUsage: reader, runCodexRateLimits: reader });
  const codex = account("codex:a");
  // The second call starts before the first is done and must not ask again.
  await Promise.all([quota.refresh(codex), quota.refresh(codex)]);
  await quota.refresh(account("codex:b"));
  await quota.refresh(account("antigravity:a"));
  await quota.refresh(account("antigravity:b"));
  clock.now += 4 * MINUTE;
  await quota.refresh(codex);
  expect(asked).toEqual(["codex:a", "codex:b", "antigravity:a"]);
  // Four minutes were too early; at five the account is asked again, which makes the fourth
  // question.
  clock.now += MINUTE;
  await quota.refresh(codex);
  expect(asked).toHaveLength(4);
});

test("a version of Claude Code that charges for the question is never asked again", async () => {
  const asked: string[] = [];
  let version = "2.1.1";
  const { quota, clock, stored, lines, make } = world({
    claudeVersion: async () => version,
    runClaudeUsage: async () => {
      asked.push(version);
      // The cost of 0.01 is what gives this version away as charging.
      return '{"type":"result","result":"","num_turns":0,"total_cost_usd":0.01}';
    },
  });
  const a = account("claude:a");
  await quota.refresh(a);
  expect(stored()).toEqual({ version: 1, profiles: {}, disabled: { claudeUsage: "2.1.1" } });
  expect(lines).toContain("quota_usage_disabled claude 2.1.1");
  // Five minutes have passed, so the interval is not what holds the question back.
  clock.now += 5 * MINUTE;
  await quota.refresh(a);
  // The ban is for the exact version: 2.1.2 is asked although the file names 2.1.1 as disabled.
  version = "2.1.2";
  await make().refresh(a);
  expect(asked).toEqual(["2.1.1", "2.1.2"]);
});

// The first text is no JSON; the second parses but does not fit the expected content.
test.each(["{", '{"version":2,"profiles":{}}'])("a damaged file moves aside: %s", async (text) => {
  const { dir, file, clock, quota, lines } = world();
  mkdirSync(join(dir, "quota"));
  writeFileSync(file, text);
  expect(await quota.views()).toEqual({});
  expect(readdirSync(join(dir, "quota"))).toEqual([`state.json.bad-${clock.now}`]);
  expect(lines).toContain(`quota_file_broken ${text.length}`);
});

test("runs tell their usage on the side, also when nobody reads them to the end", async () => {
  const started: RunEvent = { type: "run_started", sessionId: "0199-thread", provider: "codex" };
  const usage = quotaEvent({ fiveHour: { usedPct: 40 } });
  const heard: string[] = [];
  const { lines, log } = lineLog();
  const deps = {
    quota: {
      recordClaude: async (id: string) => void heard.push(id),
      readCodexRollout: async (...parts: readonly string[]) => void heard.push(parts.join(" ")),
    },
    folderOf: async (id: string) => {
      if (id === "codex:gone") throw new Error("profile_not_found");
      return id === "codex:default" ? undefined : `/accounts/${id}`;
    },
    log,
  };
  const { adapters } = fakeAdapters([started, usage, finished]);
  const run = (provider: "claude" | "codex", profileId: string) =>
    tapRuns(adapters[provider], provider, deps).resume("s", {
      provider,
      profileId,
      role: "builder",
      access: "edit",
      cwd: "/",
      prompt: "",
    });

  // The quota event is recorded and taken out of what the reader gets.
  expect(await eventsOf(run("claude", "claude:a"))).toEqual([started, finished]);
  expect(heard.splice(0)).toEqual(["claude:a"]);
  // Leaving the loop at the first event ends the reading early; the rollout must be asked for all
  // the same.
  for await (const event of run("codex", "codex:a")) if (event.type === "run_started") break;
  expect(heard.splice(0)).toEqual(["codex:a /accounts/codex:a 0199-thread"]);
  await eventsOf(run("codex", "codex:default"));
  // The failed folder lookup costs one log line, and the run still reaches its end.
  await eventsOf(run("codex", "codex:gone"));
  // Bare ids mean that no folder or thread was passed on for these two.
  expect(heard).toEqual(["codex:default", "codex:gone"]);
  expect(lines).toEqual(["quota_tap_failed codex:gone Error"]);
});
