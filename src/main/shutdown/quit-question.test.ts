/*
 * Plays the user, the page and the native box against the quit question on a held clock. The
 * helper supplies an idle, healthy program whose parts can be replaced one by one, and gathers
 * what happens in a single list, so the tests check order as well as outcome. A close starts with
 * onClose; page answers come in through answer, and passing 3,000 ms without one moves the
 * question to the native box.
 */
import { expect, test } from "vitest";
import { createQuitAsk } from "./quit-question.ts";
import type { BusyCounts, QuitAskDeps } from "./quit-question.ts";
import { heldClock } from "./testing/held-clock.ts";

const idle: BusyCounts = { teams: 0, chats: 0, approvals: 0 };
const busy: BusyCounts = { ...idle, chats: 1 };

/** A window whose close goes through the question, and what happened to it. */
function open(changes: Partial<QuitAskDeps> = {}) {
  const seen: unknown[] = [];
  const time = heldClock();
  const log = () => {};
  const ask = createQuitAsk({
    busy: async () => idle,
    rendererGone: () => false,
    harness: false,
    shuttingDown: () => false,
    send: () => seen.push("asked page"),
    // Closing asks onClose again, as the real window does. "closed" therefore appears only if the
    // confirmation was set before closeWindow was called; otherwise the entry reads "asked again".
    closeWindow: () => seen.push(ask.onClose() ? "closed" : "asked again"),
    native: async (counts) => {
      seen.push(["asked", counts]);
      return "stay";
    },
    log: { info: log, warn: log, error: log },
    clock: time.clock,
    ...changes,
  });
  return { ask, seen, ...time };
}

test("the page's own question stands as long as the user thinks", async () => {
  const { ask, seen, pass, waiting } = open();
  expect(ask.onClose()).toBe(false);
  expect(ask.onClose()).toBe(false);
  ask.answer("shown");
  // "shown" has stopped the 3,000 ms timer, so even a minute of thinking brings no native box and
  // leaves no timer waiting.
  await pass(60_000);
  expect([seen, waiting()]).toEqual([["asked page"], 0]);
  ask.answer("stay");
  ask.answer("close"); // nobody asked
  expect(ask.onClose()).toBe(false);
  ask.answer("close");
  expect(seen).toEqual(["asked page", "asked page", "closed"]);
});

test("a question that went with its page is put again", () => {
  const { ask, seen } = open();
  ask.onClose();
  ask.answer("shown");
  ask.pageLost();
  ask.onClose();
  expect(seen).toEqual(["asked page", "asked page"]);
});

test("a page that does not answer is passed over, whatever it says later", async () => {
  const { ask, seen, pass } = open({ busy: async () => busy });
  ask.onClose();
  // One millisecond short of the limit nothing may happen yet; the next pass lands exactly on
  // 3,000 and rings the timer.
  await pass(2_999);
  expect(seen).toEqual(["asked page"]);
  await pass(1);
  expect(seen).toEqual(["asked page", ["asked", busy]]);
  // The default box answered "stay", which clears the pending question, so this close adds a third
  // entry by asking the page anew.
  ask.onClose();
  expect(seen).toHaveLength(3);

  let decide: (answer: "close") => void = () => {};
  const slow = open({ native: () => new Promise((resolve) => (decide = resolve)) });
  slow.ask.onClose();
  await slow.pass(3_000);
  // The native box has taken over by now, so the page's late "close" must not count. Only the
  // box's own answer, given through decide, closes the window.
  slow.ask.answer("close");
  expect(slow.seen).toEqual(["asked page"]);
  decide("close");
  await slow.settle();
  expect(slow.seen).toEqual(["asked page", "closed"]);
});

test.each([
  ["nothing works: it closes", async () => idle, "closed"],
  ["a chat works: it asks", async () => busy, ["asked", busy]],
  ["nobody can count: it asks", () => Promise.reject(new Error()), ["asked", undefined]],
  ["counting hangs: it asks", () => new Promise<never>(() => {}), ["asked", undefined]],
])("without a page, %s", async (_, count, outcome) => {
  const { ask, seen, pass } = open({ rendererGone: () => true, busy: count });
  expect(ask.onClose()).toBe(false);
  // Only the hanging count needs the full 3,000 ms; it then yields undefined, just as a failed
  // count does, and unknown counts still lead to a question.
  await pass(3_000);
  expect(seen).toEqual([outcome]);
});

test("nobody is asked while the program ends anyway, and a box that fails closes nothing", async () => {
  expect(open({ shuttingDown: () => true }).ask.onClose()).toBe(true);
  expect(open({ harness: true }).ask.onClose()).toBe(true);
  const native = () => Promise.reject(new Error("no box"));
  const { ask, seen, pass } = open({ native });
  ask.onClose();
  await pass(3_000);
  // The failed box counts as "stay" and frees the pending state. Without that, this second close
  // would be swallowed and the page asked only once.
  ask.onClose();
  expect(seen).toEqual(["asked page", "asked page"]);
});
