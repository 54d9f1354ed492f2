/*
 * Holds the event guard to its limits from both sides: the first table lists records that must
 * pass, the second those that must fail, often by one step beyond a bound. The small builders make
 * a valid event, and a case changes the one field it is about.
 */
import { expect, test } from "vitest";
import { isRunEvent } from "./run-events.ts";

/**
 * The list repeats one shared object, which is enough for a guard that only reads; `units` sets
 * the length of the text.
 */
const todo = (count: number, units = 1) => ({
  type: "todo",
  items: Array(count).fill({ text: "x".repeat(units), state: "done" }),
});
/**
 * The negative and the fractional count are deliberate: token counts take such numbers, unlike the
 * context's `usedTok`.
 */
const usage = (more: object = {}) => ({
  type: "usage",
  inTok: -1,
  outTok: 0.5,
  cacheTok: 0,
  ...more,
});
/**
 * `more` is spread last, so a case can replace the default, which is the highest `usedTok`
 * allowed.
 */
const context = (more: object = {}) => ({ type: "context", usedTok: 10_000_000, ...more });
const quota = (usedPct: number) => ({ type: "quota", fiveHour: { usedPct } });
const started = (provider: string) => ({ type: "run_started", sessionId: "", provider });
const finished = (more: object) => ({ type: "run_finished", sessionId: "s", ...more });

test.each([
  ["a full list of steps", todo(20, 200)],
  ["any count of tokens", usage()],
  ["a run that cost nothing", usage({ cost: { usd: 0 } })],
  ["a cost that nobody knows", usage({ cost: { unknown: true, model: "x" } })],
  ["a full context", context({ windowTok: 1_000, at: "2026-03-02T08:00:00Z", cacheTtlSec: 300 })],
  ["a window used up", quota(100)],
  ["a result of nothing", finished({ status: "success", structured: null })],
])("%s is a step of a run", (_what, event) => {
  expect(isRunEvent(event)).toBe(true);
});

// Optional means absent, not null: a `model` of null fails. Fields that the guard doesn't name
// fail too, as the usage with a `model` shows.
test.each([
  ["an empty list of steps", todo(0)],
  ["21 steps", todo(21)],
  ["a step without a word", todo(1, 0)],
  ["a step too long", todo(1, 201)],
  ["a count with more to say", usage({ model: "x" })],
  ["a cost below nothing", usage({ cost: { usd: -1 } })],
  ["a cost that is known after all", usage({ cost: { unknown: false } })],
  ["a cost both known and unknown", usage({ cost: { usd: 1, unknown: true } })],
  ["a context beyond all", context({ usedTok: 10_000_001 })],
  ["half a token in the context", context({ usedTok: 12.5 })],
  ["a context of a tiny window", context({ windowTok: 999 })],
  ["a context measured some day", context({ at: "some day" })],
  ["a cache of ten minutes", context({ cacheTtlSec: 600 })],
  ["no window at all", { type: "quota" }],
  ["more than a whole window", quota(100.1)],
  ["a tool that we don't have", started("clippy")],
  ["an optional field that is null", { ...started("codex"), model: null }],
  ["an end that we don't know", finished({ status: "cancelled" })],
])("%s is none", (_what, event) => {
  expect(isRunEvent(event)).toBe(false);
});
