/*
 * Checks which events and envelopes the guards let through, and how the sender numbers what it
 * sends. Two lists feed isAppEvent, one of events that must pass and one that must be dropped,
 * many of them made from a few valid samples by changing a key. The sender runs on a fixed clock
 * against a fake page that records its messages. Those go back through isEventEnvelope, so that
 * what is sent and what is accepted stay in step.
 */
import { expect, test } from "vitest";
import { createEventSender, eventGuards, isAppEvent, isEventEnvelope } from "./events.ts";
import type { AppEvent, EventEnvelope } from "./events.ts";

type Row = readonly [what: string, event: unknown];

const siteId = "abc123def456";
/**
 * Three characters padded to 22, so the sample holds an underscore and a hyphen.
 */
const attempt = "A_-".padEnd(22, "x");
/**
 * The one combination that may carry accounts: step connect, state choose, a list that isn't empty
 * and no siteId. Rows below break these one at a time.
 */
const choose = {
  kind: "site",
  step: "connect",
  state: "choose",
  attempt,
  accounts: [{ id: "0f".repeat(16), name: "Tiệm bánh" }],
};
/**
 * Valid as it stands because it has no errorKey; only the phase "failed" takes one, and then it
 * must.
 */
const review = { kind: "companyReview", phase: "asking", week: "2026-W07" };
const wait = { kind: "loginWait", item: "login_codex", attempt: "a-1", codeBox: true };
const approval = {
  kind: "approval",
  requestId: "q",
  runId: "r",
  tool: "Bash",
  target: "",
  class: "send",
  inside: false,
  preset: "safe",
};
const question = { question: "Màu nào?", options: [{ label: "Đỏ" }], multiSelect: false };
/**
 * The count tries the bounds of the list: 4 passes, 0 and 5 are dropped. The change is laid over
 * each question.
 */
const asking = (count: number, change: object = {}) => ({
  ...approval,
  questions: Array(count).fill({ ...question, ...change }),
});

test.each<Row>([
  ["a hosting account to choose", choose],
  ["a step on a site", { kind: "site", step: "publish", state: "running", siteId }],
  ["a draft", { kind: "company", n: 3, phase: "drafting", draft: "pitch" }],
  ["a failed review", { ...review, phase: "failed", errorKey: "errors.unknown" }],
  ["a login in the browser", { ...wait, url: "https://example.com/a?b=c" }],
  ["a login with a device code", { ...wait, deviceCode: "AB12-CD34" }],
  ["an approval with questions", asking(4)],
  ["an update that works again", { kind: "update", cannot: false }],
  [
    "a run's last event with its posts",
    {
      kind: "run",
      runId: "r",
      event: { type: "run_finished", status: "success", sessionId: "" },
      posts: ["social/a"],
    },
  ],
  ["a word without more", { kind: "quit" }],
])("passes %s", (_what, event) => {
  expect(isAppEvent(event)).toBe(true);
});

test.each<Row>([
  ["an unknown kind", { kind: "toString" }],
  ["a kind alone with more", { kind: "logins", at: 1 }],
  ["a connect step that names a site", { ...choose, siteId }],
  ["a site's step without its site", { kind: "site", step: "publish", state: "running" }],
  ["accounts while it runs", { ...choose, state: "running" }],
  ["nothing to choose from", { ...choose, accounts: [] }],
  [
    "a connect attempt in a health check",
    { kind: "site", step: "health", state: "done", siteId, attempt },
  ],
  ["a draft of nothing", { kind: "company", n: 3, phase: "drafting" }],
  ["a document with a draft", { kind: "company", n: 3, phase: "writing", draft: "pitch" }],
  ["a review that failed for no reason", { ...review, phase: "failed" }],
  ["a review with an error under way", { ...review, errorKey: "errors.unknown" }],
  ["a review of week 54", { ...review, week: "2026-W54" }],
  ["a login elsewhere than on the web", { ...wait, url: "file:///etc/passwd" }],
  ["an address with a blank", { ...wait, url: "https://example.com/a b" }],
  ["a device code in small letters", { ...wait, deviceCode: "ab12" }],
  ["no question at all", asking(0)],
  ["five questions", asking(5)],
  ["a question without a choice", asking(1, { options: [] })],
  ["two pieces of news on updates", { kind: "update", ready: "1.2.0", blocked: "1.1.0" }],
  ["no post sent", { kind: "held_drained", count: 0 }],
])("drops %s", (_what, event) => {
  expect(isAppEvent(event)).toBe(false);
});

// A kind added or removed has to be counted here again, in the title and in the expectation.
test("25 kinds", () => {
  expect(Object.keys(eventGuards)).toHaveLength(25);
});

test("the sender numbers what it sends, and only that", () => {
  const sent: [string, EventEnvelope][] = [];
  const page = {
    destroyed: () => false,
    // Here void drops the new length that push returns.
    send: (...message: [string, EventEnvelope]) => void sent.push(message),
  };
  // Months count from 0 in Date.UTC, so 2 is March and the stamp reads 2026-03-02T08:00:00.000Z.
  const send = createEventSender(() => Date.UTC(2026, 2, 2, 8));
  const event: AppEvent = { kind: "wake" };

  // The two sends that reach nobody come first: if they used up numbers, the recorded ones would
  // start at 3 instead of 1.
  send(null, event);
  send({ ...page, destroyed: () => true }, event);
  send(page, event);
  send(page, event);

  const envelope = { v: 1, at: "2026-03-02T08:00:00.000Z", event };
  expect(sent).toEqual([
    ["events", { ...envelope, seq: 1 }],
    ["events", { ...envelope, seq: 2 }],
  ]);
  expect(sent.every(([, message]) => isEventEnvelope(message))).toBe(true);
});

test.each([
  ["of another version", { v: 2 }],
  ["with a number in words", { seq: "1" }],
  ["of no time", { at: "" }],
  ["with a fifth key", { to: "page" }],
])("an envelope %s is dropped", (_what, change) => {
  const envelope = { v: 1, seq: 1, at: "2026-03-02T08:00:00.000Z", event: { kind: "wake" } };
  // Proves the unchanged envelope valid first, so that the refusal below can only come from the
  // change.
  expect(isEventEnvelope(envelope)).toBe(true);
  expect(isEventEnvelope({ ...envelope, ...change })).toBe(false);
});
