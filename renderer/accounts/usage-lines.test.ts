/*
 * Pins down the wording of the usage lines in English for both ways of counting, when a line
 * warns, and what is said when figures are missing or old. The current time is passed in, so the
 * results do not depend on the clock.
 */
import type { UsageView } from "@app/shared/ipc/accounts";
import type { ProviderId } from "@app/shared/runs/run-events";
import { expect, test } from "vitest";
import { REAL_MESSAGES } from "../dev-bridge/worlds/brand.ts";
import { createTranslator } from "../foundation/translator.ts";
import { usageLines } from "./usage-lines.ts";

const text = { t: createTranslator(REAL_MESSAGES.en), locale: "en-GB" };
/**
 * Times without an offset are read as local time, so the expected hours hold in any time zone.
 */
const at = "2026-12-23T08:00:00";
const resetsAt = "2026-12-24T14:30:00"; // a Thursday
const HOUR = 3_600_000;

// The same figure reads differently by provider: 30 % left is "70 % used" for claude, while codex
// shows what is left. 19 % left warns, 30 % does not. The five-hour window names the hour of its
// reset, the weekly one the weekday too, and a renewed window hides its old figure of 3 %.
test.each<[ProviderId, Omit<UsageView, "at">, string, boolean?]>([
  ["claude", { fiveHour: { leftPct: 30, resetsAt } }, "5 hours: 70 % used, resets at 14:30"],
  ["codex", { fiveHour: { leftPct: 19, resetsAt } }, "5 hours: 19 % left, resets at 14:30", true],
  ["claude", { weekly: { leftPct: 19, resetsAt } }, "This week: 81 % used, resets Thu 14:30", true],
  [
    "codex",
    { weekly: { leftPct: 50, resetsAt, other: true } },
    "This period: 50 % left, resets Thu 14:30",
  ],
  ["claude", { fiveHour: { leftPct: 100 } }, "5-hour window: 0 % used"],
  ["codex", { fiveHour: { resetsAt } }, "5-hour window: resets at 14:30"],
  ["codex", { weekly: { renewed: true, leftPct: 3 } }, "This week: just renewed"],
])("%s with %j says: %s", (provider, usage, line, warn = false) => {
  // The time passed is the moment of the figures, so they are fresh and no age gets in the way.
  const { lines, none } = usageLines({ at, ...usage }, text, provider, Date.parse(at));
  expect(lines.map((shown) => [shown.text, shown.warn])).toEqual([[line, warn]]);
  expect(none).toBeUndefined();
});

test("says when there are no figures, and how old they are", () => {
  // Asks for the lines as they stand so many milliseconds after the figures were taken.
  const late = (ms: number, usage?: UsageView) =>
    usageLines(usage, text, "codex", Date.parse(at) + ms);
  expect(late(0).none).toBe("No usage figures yet.");
  // A window without any figure counts as having none.
  expect(late(0, { at, fiveHour: {} }).none).toBe("No usage figures yet.");
  const known = { at, fiveHour: { leftPct: 50 } };
  // The limit itself is not yet old: 21,600,000 ms shows no age, one more does.
  expect(late(6 * HOUR, known).asOf).toBeUndefined();
  expect(late(6 * HOUR + 1, known).asOf).toContain("08:00");
});
