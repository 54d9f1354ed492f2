/*
 * Checks the synchronous file port with its retries, the resolving of real paths and the store of
 * a team run's state. Nearly everything runs against a real folder that is new for each test. Only
 * two failures are staged: held files, by a call that throws a set number of times, and a drive
 * without links, by a replaced `linkSync`.
 */
import fs, {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { createFileStore } from "./file-store.ts";
import { realUnder } from "./real-path.ts";
import { withRetry } from "./atomic-write-sync.ts";
import { createStateStore } from "./team-state-store.ts";

let dir = "";
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "files-"));
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

// EBUSY fails twice, so the third call answers after two pauses. EACCES outlasts all five
// attempts, which leaves four pauses between them. EISDIR is not a passing state and is thrown
// without a pause.
test.each([
  { code: "EBUSY", failures: 2, pauses: 2, answer: "text" },
  { code: "EACCES", failures: 9, pauses: 4, answer: "EACCES" },
  { code: "EISDIR", failures: 9, pauses: 0, answer: "EISDIR" },
])("a file call that fails with $code, $failures times", (row) => {
  let calls = 0;
  const pauses: number[] = [];
  const call = () => {
    // Counts before it decides: with two failures, calls 0 and 1 throw and call 2 returns.
    if (calls++ < row.failures) throw Object.assign(new Error(row.code), { code: row.code });
    return "text";
  };
  let answer = "";
  try {
    answer = withRetry(call, (ms) => pauses.push(ms));
  } catch (error) {
    answer = (error as Error).message;
  }
  expect([answer, pauses]).toEqual([row.answer, Array.from({ length: row.pauses }, () => 50)]);
});

test("writes whole, makes exclusive files once, and leaves no temporary file", async () => {
  const store = createFileStore();
  const file = join(dir, "deep", "a.txt");
  expect(await store.readText(file)).toBeNull();
  await store.writeText(file, "một");
  await store.writeText(file, "hai");
  expect(await store.createExclusive(file, "ba")).toBe(false);
  expect(await store.createExclusive(join(dir, "lock"), "tôi")).toBe(true);
  expect(await store.readText(file)).toBe("hai");
  // The target is a folder, so the rename fails after the temporary file was written; the next
  // line shows that none was left in either folder.
  await expect(store.writeText(join(dir, "deep"), "x")).rejects.toThrow();
  expect([readdirSync(dir), readdirSync(join(dir, "deep"))]).toEqual([["deep", "lock"], ["a.txt"]]);
  expect(await store.isDirectory(join(file, "x"))).toBe(false);
});

test("makes exclusive files once also on a drive without links", async () => {
  // EISDIR is neither retried nor read as "exists already", so the store turns to the copy at
  // once.
  const link = vi.spyOn(fs, "linkSync").mockImplementation(() => {
    throw Object.assign(new Error("no links"), { code: "EISDIR" });
  });
  onTestFinished(() => {
    // The order matters: the real function goes back first, then the sync hands it to the named
    // imports.
    link.mockRestore();
    syncBuiltinESMExports();
  });
  // The store imports `linkSync` by name, and such imports see a change on the `fs` object only
  // after this call.
  syncBuiltinESMExports();
  const store = createFileStore();
  const lock = join(dir, "lock");
  expect(await store.createExclusive(lock, "một")).toBe(true);
  expect(await store.createExclusive(lock, "hai")).toBe(false);
  // One link attempt for each `createExclusive`. The second copy meets the existing file and gives
  // false, so the first text stays.
  expect([link.mock.calls.length, await store.readText(lock), readdirSync(dir)]).toEqual([
    2,
    "một",
    ["lock"],
  ]);
});

test("tells where a path really leads", () => {
  const root = join(dir, "root");
  mkdirSync(join(root, "sub"), { recursive: true });
  mkdirSync(join(dir, "outside"));
  writeFileSync(join(dir, "outside", ".env"), "");
  writeFileSync(join(root, "sub", "a"), "");
  // Windows makes a junction without special rights; other systems ignore the type and make a
  // plain link.
  symlinkSync(join(dir, "outside"), join(root, "link"), "junction");
  expect(realUnder(root, "sub/../sub/./a")?.rel).toBe(join("sub", "a"));
  // A path that leaves the root is not refused: the answer begins with ".." and it is for the
  // caller to look at that.
  expect(realUnder(root, "link/.env")?.rel).toBe(join("..", "outside", ".env"));
  expect(realUnder(root, "sub/a/below")).toBeNull();
  expect(realUnder(root, "missing")).toBeNull();
});

test("a team run's state comes back as it was, or says that it cannot be read", async () => {
  const store = createStateStore(dir);
  expect(await store.load()).toBeNull();
  await store.save({ runId: "r1" });
  expect(await store.load()).toEqual({ runId: "r1" });
  // Half a JSON text must come back differently from no file at all, which gave null above.
  writeFileSync(join(dir, ".team", "state.json"), "{");
  expect(await store.load()).toEqual({ unreadable: true });
});
