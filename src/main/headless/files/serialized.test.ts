/*
 * Queues two tasks under two spellings of one path and checks that the second waits for the first,
 * even though the first fails.
 */
import { resolve } from "node:path";
import { expect, test } from "vitest";
import { serialized } from "./serialized.ts";

test("tasks of one key run one after another, also behind a failure and under another spelling", async () => {
  const seen: string[] = [];
  const task =
    (name: string, fail = false) =>
    async () => {
      seen.push(`${name} starts`);
      await new Promise((done) => setImmediate(done));
      seen.push(`${name} ends`);
      if (fail) throw new Error(name);
      return name;
    };
  const first = serialized("queue/Tasks.json", task("a", true));
  const second = serialized(resolve("queue/tasks.JSON"), task("b"));
  // Even a first task starts in a later microtask, chained to a resolved promise, so nothing has
  // run yet.
  expect(seen).toEqual([]);
  await expect(first).rejects.toThrow("a");
  expect(await second).toBe("b");
  expect(seen).toEqual(["a starts", "a ends", "b starts", "b ends"]);
});
