/*
 * Checks how the output of three different tools is brought to the same two windows, and how a
 * stored window becomes what the page shows. The current time is passed in wherever it matters, so
 * results don't depend on the day the tests run. Most cases work on strings and objects; the last
 * one writes a long log into a temporary folder and reads it back.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { claudeUsageWindows, readClaudeUsageOutput, resetInstant } from "./claude-usage.ts";
import { codexRpcWindows, codexWindows, readCodexRolloutWindows } from "./codex-usage.ts";
import { agyWindows, windowView } from "./usage-windows.ts";

const now = Date.parse("2026-11-14T05:00:00Z");

// 33.5 used leaves 66.5, which rounds to 67. The two times lie one second either side of now: the
// past one hides even the share of 90, the coming one is shown as it is.
test.each([
  ["halves go up", { usedPct: 33.5 }, { leftPct: 67 }],
  [
    "a time that has come says only that",
    { usedPct: 90, resetsAt: "2026-11-14T04:59:59Z" },
    { renewed: true },
  ],
  ["a time alone", { resetsAt: "2026-11-14T05:00:01Z" }, { resetsAt: "2026-11-14T05:00:01Z" }],
  ["nothing", {}, null],
])("a window on the page: %s", (_name, stored, view) => {
  expect(windowView(stored, now)).toEqual(view);
});

/**
 * resets_at counts seconds: 1,800,000,000 is 2027-01-15T08:00:00Z. The lengths are in minutes, so
 * 300 is five hours and 10,080 is seven days. The 101 percent is expected to come out as 100.
 */
const five = { used_percent: 12.5, window_minutes: 300, resets_at: 1_800_000_000 };
const week = { used_percent: 101, window_minutes: 10_080 };
const day = { used_percent: 4, window_minutes: 1_440 };
const windows = {
  fiveHour: { usedPct: 12.5, resetsAt: "2027-01-15T08:00:00.000Z" },
  weekly: { usedPct: 100 },
};

// The length decides which window a limit belongs to, not its place as primary or secondary. A
// length of one day lands in weekly with the mark other, and a limit without a length is dropped.
// 1e300 is beyond what a Date can hold, and with no share beside it nothing is left.
test.each([
  ["in order", { primary: five, secondary: week }, windows],
  ["swapped", { primary: week, secondary: five }, windows],
  ["another length", { primary: day, secondary: null }, { weekly: { usedPct: 4, other: true } }],
  ["no length", { primary: { used_percent: 4 } }, null],
  ["a time out of range", { primary: { window_minutes: 300, resets_at: 1e300 } }, null],
])("Codex's limits: %s", (_name, limits, expected) => {
  expect(codexWindows(limits)).toEqual(expected);
});

test("Codex's server answers among other lines", () => {
  const rateLimits = {
    primary: { usedPercent: 12.5, windowDurationMins: 300, resetsAt: 1_800_000_000 },
    secondary: { usedPercent: 101, windowDurationMins: 10_080, resetsAt: null },
  };
  // The limits sit in the answer with id 2; the line that isn't JSON and the answer with id 1 must
  // be passed over.
  const lines = [
    "not json",
    '{"id":1,"result":{}}',
    JSON.stringify({ id: 2, result: { rateLimits } }),
  ];
  expect(codexRpcWindows(lines.join("\n"))).toEqual(windows);
  expect(codexRpcWindows('{"id":2,"error":{"code":-32600}}')).toBeNull();
});

test("Antigravity's tightest group counts", () => {
  const bucket = (window: string, remaining_fraction: number) => ({
    window,
    remaining_fraction,
    reset_time: "2026-11-14T08:00:00Z",
  });
  const groups = [
    { buckets: [bucket("5h", 0.8), bucket("weekly", 1.2)] },
    { buckets: [bucket("5h", 0.25), bucket("month", 0)] },
  ];
  // Of 0.8 and 0.25 left in the "5h" buckets the smaller counts: (1 - 0.25) * 1,000 / 10 is 75
  // used. A weekly rest of 1.2 is outside 0 to 1 and "month" is no known window, so weekly is
  // missing altogether.
  expect(agyWindows(JSON.stringify({ command: { data: { groups } } }))).toEqual({
    fiveHour: { usedPct: 75, resetsAt: "2026-11-14T08:00:00.000Z" },
  });
});

const report = (session: string, week = "30% used · resets Nov 19, 8am (UTC)") =>
  `Your plan\n\nCurrent session: ${session}\nCurrent week (all models): ${week}\nMore`;

// Bangkok is seven hours ahead of UTC, so 1:50pm there is 06:50Z.
test("Claude's report gives both windows or none", () => {
  expect(
    claudeUsageWindows(report("12% used · resets Nov 14, 1:50pm (Asia/Bangkok)"), now),
  ).toEqual({
    fiveHour: { usedPct: 12, resetsAt: "2026-11-14T06:50:00.000Z" },
    weekly: { usedPct: 30, resetsAt: "2026-11-19T08:00:00.000Z" },
  });
  // Each session line has one fault: a share above 100, a time zone that doesn't exist, or no
  // reset time. The weekly line is good every time, yet the whole answer must be null.
  for (const session of [
    "101% used · resets Nov 14, 1pm (UTC)",
    "12% used · resets Nov 14, 1pm (Mars/Base)",
    "12% used",
  ])
    expect(claudeUsageWindows(report(session), now)).toBeNull();
});

// The report names no year, so it has to follow from today. On December 30, "Jan 2" belongs to the
// next year; half an hour into January 1, "Dec 31" belongs to the year before. February 29 works
// in 2028, a leap year, and April 31 is refused.
test.each([
  ["2026-12-30T00:00:00Z", "Jan 2", "2027-01-02T09:00:00.000Z"],
  ["2027-01-01T00:30:00Z", "Dec 31", "2026-12-31T09:00:00.000Z"],
  ["2027-01-01T00:30:00Z", "Jan 5", "2027-01-05T09:00:00.000Z"],
  ["2028-02-27T00:00:00Z", "Feb 29", "2028-02-29T09:00:00.000Z"],
  ["2026-04-30T00:00:00Z", "Apr 31", null],
])("on %s a reset on %s", (today, date, instant) => {
  // The parts are month, day, hour, minutes, am or pm, and zone; undefined minutes stand for a
  // full hour.
  expect(resetInstant([...date.split(" "), "9", undefined, "am", "UTC"], Date.parse(today))).toBe(
    instant,
  );
});

// At this instant it is midnight in New York, still five hours behind UTC. By 4:30 the clocks have
// gone forward and the gap is four hours, which gives 08:30Z; using the gap at midnight would give
// 09:30Z.
test("a wall time right after the clocks change", () => {
  const at = Date.parse("2026-03-08T05:00:00Z");
  expect(resetInstant(["Mar", "8", "4", "30", "am", "America/New_York"], at)).toBe(
    "2026-03-08T08:30:00.000Z",
  );
});

test("asking Claude must cost nothing", () => {
  const result = report("12% used · resets Nov 14, 1pm (UTC)");
  const line = (fields: object) =>
    `{"type":"system"}\n${JSON.stringify({ type: "result", result, ...fields })}`;
  expect(
    readClaudeUsageOutput(line({ num_turns: 0, total_cost_usd: 0 }), now).windows,
  ).toBeDefined();
  // A turn or a cost above zero is enough by itself, and the windows are then withheld although
  // the report could be read.
  expect(readClaudeUsageOutput(line({ num_turns: 1 }), now)).toEqual({ costly: true });
  expect(readClaudeUsageOutput(line({ total_cost_usd: 0.01 }), now)).toEqual({ costly: true });
  expect(readClaudeUsageOutput("", now)).toEqual({});
});

test("the last limits in a thread's log, however long it is", async () => {
  const home = mkdtempSync(join(tmpdir(), "rollout-"));
  const folder = join(home, "sessions", "2026", "11", "14");
  mkdirSync(folder, { recursive: true });
  const line = (primary: object) =>
    JSON.stringify({
      type: "event_msg",
      payload: { type: "token_count", rate_limits: { primary } },
    });
  // Each line has 1,012 characters, so about 2.2 million lie between the first limits and the
  // last. The reader must find the later ones and get past the broken line and the null that
  // follow them.
  const filler = `${JSON.stringify({ text: "x".repeat(1_000) })}\n`.repeat(2_200);
  const thread = "0199-thread";
  writeFileSync(
    join(folder, `rollout-2026-11-14T05-00-00-${thread}.jsonl`),
    `${line(day)}\n${filler}${line(five)}\n{"rate_limits": broken\n{"payload":{"rate_limits":null}}\n`,
  );
  expect(await readCodexRolloutWindows(home, thread)).toEqual({ fiveHour: windows.fiveHour });
  // A thread id made of path steps must find nothing.
  expect(await readCodexRolloutWindows(home, "../../x")).toBeNull();
  rmSync(home, { recursive: true });
});
