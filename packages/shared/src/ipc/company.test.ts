/*
 * Runs sample values through the guards that company.ts keeps per channel: one table of guards for
 * what a page asks, one for what it is answered. Each half has a list of values that must pass and
 * a list that must fail, and the test body finds the guard by the row's channel. Many refused rows
 * are a valid sample with one key changed by a spread. A sample that stops being valid would
 * therefore keep those rows green for the wrong reason, which the passing lists are there to show.
 */
import { describe, expect, test } from "vitest";
import { companyRequestValidators, companyResponses } from "./company.ts";

/**
 * Taken from the requests but used for the answers too, so under strict type checking each request
 * channel needs a response guard of the same name.
 */
type Channel = keyof typeof companyRequestValidators;
/**
 * The value is unknown so that a row can hold a malformed one without a cast; the first text fills
 * the %s of the test's title.
 */
type Row = readonly [what: string, channel: Channel, value: unknown];

const at = "2026-03-02T08:00:00.000Z";

/**
 * 2026 begins on a Thursday and so has 53 ISO weeks. The guard itself takes W01 to W53 for
 * whatever year. Both texts may be empty but not left out.
 */
const week = { expectedWeek: "2026-W53", done: "", next: "" };
const answers = { q1: "paid", q2: true };
/**
 * The negative, broken amount is meant to pass: the guard looks at the form only.
 */
const money = { kind: "moneyDays", money: -1.5, spend: 0 };
/**
 * This kind brings its own unit, so the response guard adds none for it, and "days" is refused in
 * both directions.
 */
const custom = { kind: "custom", label: "Đơn hàng", unit: "count", goal: 10, current: 2 };

describe("requests", () => {
  test.each<Row>([
    ["evidence without a note", "company.stage.setEvidence", { n: 3, level: 2 }],
    ["evidence with an empty note", "company.stage.setEvidence", { n: 3, level: 2, note: "" }],
    ["evidence cleared", "company.stage.setEvidence", { n: 3, level: null }],
    [
      "figures whose limits the service checks",
      "company.compass.setCountdown",
      { countdown: money },
    ],
    ["a countdown of the user's own", "company.compass.setCountdown", { countdown: custom }],
    ["the last week of a long year", "company.review.save", week],
    ["a review without its figure", "company.review.save", { ...week, figure: null }],
    ["an import of nothing", "company.import.apply", { accept: [] }],
    ["an import of the folder picked last", "company.import.start", {}],
    ["a new cycle dismissed", "company.loop.dismiss", { trigger: "cycle", mark: "u:none" }],
    ["a position with two answers", "company.compass.setPosition", { answers }],
    ["no kind of business", "company.compass.setKind", { kind: null }],
  ])("take %s", (_what, channel, value) => {
    expect(companyRequestValidators[channel](value)).toBe(true);
  });

  // A note of undefined is an own key without a text, so it fails where a missing key passes. The
  // week with a line break fails because $ without the m flag matches only at the very end of the
  // input. The 21 stages are one more than the cap of 20.
  test.each<Row>([
    ["a lost note", "company.stage.setEvidence", { n: 3, level: 2, note: undefined }],
    ["a figure too many", "company.compass.setCountdown", { countdown: { ...money, goal: 1 } }],
    [
      "a figure too few",
      "company.compass.setCountdown",
      { countdown: { kind: "moneyDays", money: 1 } },
    ],
    [
      "an inherited name as kind",
      "company.compass.setCountdown",
      { countdown: { kind: "toString" } },
    ],
    ["an unknown unit", "company.compass.setCountdown", { countdown: { ...custom, unit: "days" } }],
    [
      "a label too long",
      "company.compass.setCountdown",
      { countdown: { ...custom, label: "a".repeat(201) } },
    ],
    ["week 54", "company.review.ask", { expectedWeek: "2026-W54" }],
    ["week 0", "company.review.ask", { expectedWeek: "2026-W00" }],
    ["a week with a line break", "company.review.ask", { expectedWeek: "2026-W07\n" }],
    ["21 stages at once", "company.import.apply", { accept: Array(21).fill({ n: 1, ids: [] }) }],
    ["a cycle started as a loop", "company.loop.start", { trigger: "cycle", mark: "u:none" }],
    ["a position half answered", "company.compass.setPosition", { answers: { q1: "paid" } }],
    ["no word on the kind", "company.compass.setKind", {}],
    ["a stage that is no number", "company.stage.get", { n: "1" }],
  ])("refuse %s", (_what, channel, value) => {
    expect(companyRequestValidators[channel](value)).toBe(false);
  });
});

/**
 * Shows the three forms of an answer: a text, a number and a list of rows whose cells are texts or
 * numbers.
 */
const stage = {
  answers: { why: "Tự do", savings: 90_000_000, kept: [{ what: "Bánh mì", reached: 3 }] },
  tasks: { family: { done: true, at } },
};
/**
 * Complete but for stale, so a countdown built on it must be refused; the next constant adds the
 * missing key.
 */
const ageless = { enabled: true, confirmedAt: "2026-03-02", shape: "gap", left: 8, sinceDays: 0 };
const today = { ...ageless, stale: false };
/**
 * The view of moneyDays has a unit though its input has none.
 */
const countdown = { ...money, ...today, unit: "days" };
const compass = {
  position: { answers: { ...answers, q3: true }, stage: 6, reason: "paid.yes.yes", at },
  suggested: { stage: 6, next: { kind: "task", id: "run" } },
  countdown,
  kind: "goods",
  cycle: { n: 2, startedAt: "2026-01-01" },
};
const review = { week: "2026-W09", done: "", next: "", savedAt: at };
/**
 * Repeated by fill below: the guard counts offers and does not mind equal ones.
 */
const offer = { trigger: "fix3", mark: "u:none" };

/**
 * Puts a mark into an otherwise valid stage, so the mark alone decides the result.
 */
const marked = (evidence: unknown) => ({ ...stage, evidence });
const next = (step: unknown) => ({ suggested: { stage: 6, next: step } });

describe("answers", () => {
  test.each<Row>([
    ["a stage with answers of every form", "company.stage.get", stage],
    ["a mark whose time is unknown", "company.stage.get", marked({ level: 3, at: "" })],
    ["a cleared mark", "company.stage.setEvidence", {}],
    ["a compass with nothing set", "company.compass.get", {}],
    ["a whole compass", "company.compass.get", compass],
    [
      "a countdown of the user's own",
      "company.compass.get",
      { countdown: { ...custom, ...today } },
    ],
    ["a step without an id", "company.compass.get", next({ kind: "confirm" })],
    ["an import not begun", "company.import.get", { state: "none" }],
    [
      "a review of this week",
      "company.review.get",
      { week: "2026-W10", enabled: true, due: false, earlier: [review], review },
    ],
    [
      "as many offers as there are triggers",
      "company.versions.list",
      { versions: [], offers: Array(4).fill(offer) },
    ],
  ])("take %s", (_what, channel, value) => {
    expect(companyResponses[channel](value)).toBe(true);
  });

  // Levels are compared with ===, so "2" fails like 4 does. In the row with days, unit comes last
  // in the literal and overrides the "count" from the spread. A thing not set is a key left out,
  // never null.
  test.each<Row>([
    ["a level that isn't one", "company.stage.get", marked({ level: 4, at })],
    ["a level in words", "company.stage.get", marked({ level: "2", at })],
    ["a yes or no as an answer", "company.stage.get", { ...stage, answers: { why: true } }],
    [
      "a yes or no in a row",
      "company.stage.get",
      { ...stage, answers: { kept: [{ what: true }] } },
    ],
    [
      "more rows than any list has",
      "company.stage.get",
      { ...stage, answers: { kept: Array(1_001).fill({}) } },
    ],
    [
      "a countdown without its age",
      "company.compass.get",
      { countdown: { ...custom, ...ageless } },
    ],
    [
      "days as a unit of the user's own",
      "company.compass.get",
      { countdown: { ...custom, ...today, unit: "days" } },
    ],
    ["a task without its id", "company.compass.get", next({ kind: "task" })],
    ["an end with an id", "company.compass.get", next({ kind: "done", id: "run" })],
    ["a fifth offer", "company.versions.list", { versions: [], offers: Array(5).fill(offer) }],
    [
      "a deadline as a week's figure",
      "company.review.save",
      { review: { ...review, figure: { kind: "deadline", value: 1 } } },
    ],
    ["null for a thing not set", "company.compass.get", { countdown: null }],
  ])("refuse %s", (_what, channel, value) => {
    expect(companyResponses[channel](value)).toBe(false);
  });
});
