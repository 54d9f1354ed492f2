/*
 * Exercises the version chain through the registry's wrappers, which accept a row or its id. The
 * first group upgrades documents of the real row P3 and pins how bad version numbers and failing
 * steps are reported. The second builds small rows of its own to pin the order of the checks and
 * the faults that count as a mistake in the row. The last tests cover unknown ids and the wording
 * of PersistedError messages.
 */
import { describe, expect, test } from "vitest";
import { z } from "zod";
import { migrateToCurrent, parseRow, rowOf } from "./registry.ts";
import { PersistedError } from "./row.ts";
import type { PersistedRow, PersistedVersion } from "./row.ts";

const nowhere = { key: null };

/**
 * Hands back what was thrown, so that a test can look at code, row and path together. The final
 * throw stands outside the try; inside, its own catch would return it as if it were the refusal.
 */
function refusal(run: () => unknown): Error {
  try {
    run();
  } catch (error) {
    return error as Error;
  }
  throw new Error("nothing was refused");
}

/**
 * The number 7 among the sessions is deliberate: it makes the upgrade from version 2 fail. Tests
 * that need to get past that step replace the sessions.
 */
const task = {
  id: "t1",
  kind: "copy",
  title: "Sửa bảng giá",
  titleSet: true,
  createdAt: "2025-01-01",
  sessions: { "claude:default": "s1", "codex:default": 7 },
  mergeSessions: { stale: "s0" },
  teamRunId: "r0",
  merge: { state: "idle", attempts: 0 },
};
const tasksFile = (version: unknown, ...tasks: readonly unknown[]) => ({
  version,
  projects: { p1: tasks },
});

describe("tasks.json", () => {
  test("version 1 comes out current, and the document that was read stays as it was", () => {
    const sessions = { "claude:default": "s1" };
    const read = tasksFile(1, { ...task, sessions }, { ...task, kind: "main", sessions });
    const before = structuredClone(read);
    const migrated = migrateToCurrent("P3", read, nowhere);

    // Over the four steps the two dropped members vanish, a session text becomes a record with an
    // id, and kind turns into place: "copy" stays "copy", "main" becomes "folder".
    const { kind: _kind, mergeSessions: _merges, teamRunId: _run, ...kept } = task;
    const upgraded = { ...kept, sessions: { "claude:default": { id: "s1" } } };
    expect(migrated).toEqual({
      from: 1,
      to: 5,
      value: tasksFile(5, { ...upgraded, place: "copy" }, { ...upgraded, place: "folder" }),
    });
    expect(parseRow("P3", migrated.value, nowhere)).toEqual({ ok: true, value: migrated.value });
    expect(read).toEqual(before);
  });

  test("the current version is handed back unchecked", () => {
    const read = tasksFile(5, { broken: true });
    // With from and to both 5 no step runs, so the very same object returns although its task is
    // broken. A caller still has to run parseRow on it.
    expect(migrateToCurrent("P3", read, nowhere).value).toBe(read);
  });

  const shape = { code: "unreadable", row: "P3", reason: "shape" };
  // The project id p1 is data, so safePath stars it and all that follows; the number of stars
  // still shows how deep the failing place lies.
  test.each([
    ["a newer version", tasksFile(6), { code: "newer", row: "P3", reason: "newer", from: 6 }],
    ["a version in text", tasksFile("5"), shape],
    ["version 0", tasksFile(0), shape],
    ["a version too large to be exact", tasksFile(2 ** 53), shape],
    ["no version", { projects: {} }, shape],
    ["a list", [], shape],
    [
      "a session that is no text, upgraded",
      tasksFile(2, task),
      { code: "migrate", row: "P3", reason: "migrate", from: 2, step: 3, path: "projects.*.*.*.*" },
    ],
    [
      "a kind that never was, upgraded",
      tasksFile(3, { ...task, kind: "third", sessions: {}, mergeSessions: {} }),
      { code: "migrate", row: "P3", reason: "migrate", from: 3, step: 4, path: "projects.*.*.*" },
    ],
  ])("refuses %s", (_, document, expected) => {
    const told = refusal(() => migrateToCurrent("P3", document, nowhere));
    expect(told).toBeInstanceOf(PersistedError);
    expect(told).toMatchObject(expected);
  });
});

describe("a row's rules", () => {
  const schema = z.object({ v: z.number(), runs: z.array(z.object({ n: z.number() })).optional() });
  const one: PersistedVersion = { v: 1, field: "v", schema };
  const two: PersistedVersion = { v: 2, field: "v", schema, up: (document) => document };
  // Borrows the remaining fields from P6. Each call makes a new object, so the version rules are
  // checked afresh and not skipped as already passed.
  const rowWith = (...versions: readonly PersistedVersion[]): PersistedRow => ({
    ...rowOf("P6"),
    id: "T1",
    versions,
  });
  // The document says v 3 while the row has only version 1. That is fine here, since parseRow goes
  // by the version asked for and doesn't read the document's number.
  const check = (version: Partial<PersistedVersion>, key: string | null = "3") =>
    parseRow(rowWith({ ...one, ...version }), { v: 3, runs: [{ n: 1 }] }, { key });

  test.each([
    ["no version", rowWith()],
    ["version 2 expected, found 3", rowWith(one, { ...two, v: 3 })],
    ["version 2 has no version field", rowWith(one, { ...two, field: null })],
  ])("a broken row is our own fault: %s", (message, row) => {
    expect(refusal(() => parseRow(row, {}, nowhere)).message).toBe(`persisted T1: ${message}`);
  });

  test("a version that the row lacks is our own fault", () => {
    const asked = () => parseRow(rowWith(one), {}, nowhere, 2);
    expect(refusal(asked).message).toBe("persisted T1: no version 2");
  });

  // Each call lets one more check pass: first the schema fails at v, then the key doesn't match,
  // and only when v 3 equals the key "3" does refine get to answer.
  test("first the schema, then the key of the file's name, then the rules between fields", () => {
    const refine = () => ["runs", 0, "n"];
    expect(check({ schema: z.object({ v: z.string() }), keyField: "runs", refine })).toEqual({
      ok: false,
      path: "v",
    });
    expect(check({ keyField: "runs.0.n", refine })).toEqual({ ok: false, path: "runs.0.n" });
    expect(check({ keyField: "v", refine }, null)).toEqual({ ok: false, path: "v" });
    expect(check({ keyField: "v", refine })).toEqual({ ok: false, path: "runs.0.n" });
    expect(check({ keyField: "v" })).toMatchObject({ ok: true });
  });

  // The text "runs" is refused as well: a refine that answers a bare name instead of a list has
  // made a mistake.
  test.each([[[-1]], [[0.5]], [[{}]], ["runs"]])("rules answer places, not %j", (answer) => {
    const refine = () => answer as string[];
    expect(refusal(() => check({ refine })).message).toMatch(/something other than path segments$/);
  });

  // The first upgrade has no up function at all, the second has one that throws. Both report step
  // 2, and the thrown error is kept as the cause.
  test("a step that throws or is missing stops the upgrade", () => {
    const failed = { code: "migrate", reason: "migrate", from: 1, step: 2 };
    const cause = new TypeError("no such member");
    const up = () => {
      throw cause;
    };
    const upgrade = (version: PersistedVersion) =>
      refusal(() => migrateToCurrent(rowWith(one, version), { v: 1 }, nowhere));
    expect(upgrade({ ...one, v: 2 })).toMatchObject(failed);
    expect(upgrade({ ...two, up })).toMatchObject({ ...failed, cause });
  });
});

test("an unknown row is never an empty one", () => {
  expect(() => rowOf("P99")).toThrow("persisted: no row P99");
});

test.each([
  [
    new PersistedError("unreadable", "P3", { reason: "shape", path: "" }),
    "persisted P3: unreadable/shape at (root)",
  ],
  [new PersistedError("changed", "P2"), "persisted P2: changed"],
  [
    new PersistedError("migrate", "P25", { reason: "migrate", from: 1, step: 2 }),
    "persisted P25: migrate/migrate (step to v2)",
  ],
])("%s", (error, message) => {
  expect(error.message).toBe(message);
});
