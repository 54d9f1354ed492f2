/*
 * Drives the recovery with a clock set by hand and answers given beforehand, and compares the
 * order of logged actions and calls in one list.
 */
import { expect, test } from "vitest";
import type { LogFields } from "@app/shared/log";
import { createRendererRecovery } from "./recovery.ts";
import type { RecoveryChoice } from "./recovery.ts";

function recovering(choices: readonly RecoveryChoice[] = []) {
  const seen: string[] = [];
  const left = [...choices];
  // Lines without an action, such as those that report the loss itself, stay out of the list.
  const line = (_event: string, { action }: LogFields = {}) => {
    if (action) seen.push(String(action));
  };
  const time = { now: 0 };
  const recovery = createRendererRecovery({
    reload: () => seen.push("reloaded"),
    // Once the answers are used up the promise rejects, which plays a box that fails.
    ask: async () => left.shift() ?? Promise.reject(new Error("no box")),
    openLogs: async () => {},
    quit: () => seen.push("ended"),
    log: { info: line, warn: line, error: line },
    now: () => time.now,
  });
  // `setImmediate` fires after the waiting promise callbacks, so a whole chain of questions and
  // answers has run by then.
  const settle = () => new Promise<void>((resolve) => setImmediate(resolve));
  return { recovery, seen, time, settle };
}

test("a page that is lost comes back, and only what is really lost", () => {
  const { recovery, seen, time } = recovering();
  // None of these three counts: a clean exit, a load that was called off (-3), and a failure
  // outside the main frame.
  recovery.onGone("clean-exit");
  recovery.onFailLoad(-3, true);
  recovery.onFailLoad(-105, false);
  expect(seen).toEqual([]);
  recovery.onGone("crashed");
  // The first reload was at 0, and 60,001 is just over the pause of 60,000, so the page reloads
  // again without a question.
  time.now = 60_001;
  recovery.onFailLoad(-105, true);
  expect(seen).toEqual(["reload", "reloaded", "reload", "reloaded"]);
});

test("the second time within a minute the user decides, for as long as they look around", async () => {
  const { recovery, seen, time, settle } = recovering(["openLogs", "openLogs", "reload", "quit"]);
  recovery.onGone("crashed");
  // Exactly 60,000 is not over the pause, so this loss leads to the question.
  time.now = 60_000;
  recovery.onGone("crashed");
  recovery.onGone("crashed"); // the question stands already
  await settle();
  const asked = ["ask", "open_logs", "ask", "open_logs", "ask", "reload", "reloaded"];
  expect(seen.splice(0)).toEqual(["reload", "reloaded", ...asked]);
  // The reload that the user chose was at 60,000 too, and the clock hasn't moved: the difference
  // is 0, so the question comes at once.
  recovery.onGone("crashed");
  await settle();
  expect(seen.splice(0)).toEqual(["ask", "quit", "ended"]);
  recovery.onGone("crashed");
  await settle();
  expect(seen, "a box that fails leaves the window as it is").toEqual(["ask"]);
});
