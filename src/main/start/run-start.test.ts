/*
 * Both starts share one record: the clean one adds nothing, and the failed one still exits with 1
 * although its reporter throws.
 */
import { expect, test } from "vitest";
import { runStart } from "./run-start.ts";

test("a start that fails ends the process, also when nobody can be told", async () => {
  const seen: unknown[] = [];
  const ports = {
    reportError: (source: string, error: unknown) => {
      seen.push([source, error]);
      throw new TypeError("no log");
    },
    exit: (code: number) => seen.push(code),
  };
  await runStart(async () => {}, ports);
  await runStart(() => Promise.reject(new Error("lost")), ports);
  expect(seen).toEqual([["start", new Error("lost")], 1]);
});
