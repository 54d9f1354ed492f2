/*
 * Checks the asynchronous atomic writes, the exclusive files built on them and the sweep of left
 * temporary files. The retry test passes in its own platform, rename and wait, so it needs neither
 * Windows nor real time; the others work in a real folder made anew for each test. Listing that
 * folder afterwards is what shows that no temporary file stayed.
 */
import { mkdir, mkdtemp, readFile, readdir, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import {
  RENAME_RETRY_MS,
  renameRetrying,
  writeJsonAtomic,
  writeJsonInFolder,
} from "./atomic-write.ts";
import { createNodeFileStore } from "./file-store.ts";
import { sweepAtomicTemps } from "./temp-sweep.ts";

let dir = "";
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "store-"));
});
afterEach(() => rm(dir, { recursive: true, force: true }));

// Nine attempts are the first one plus one after each of the eight waits. A missing file is not a
// held one, and outside Windows even EBUSY is thrown at once.
test.each([
  { platform: "win32", code: "EBUSY", attempts: 9 },
  { platform: "win32", code: "ENOENT", attempts: 1 },
  { platform: "linux", code: "EBUSY", attempts: 1 },
])("a rename that fails with $code on $platform: $attempts attempts", async (row) => {
  const waits: number[] = [];
  let attempts = 0;
  const failing = renameRetrying("a", "b", {
    platform: row.platform,
    rename: () => {
      attempts++;
      return Promise.reject(Object.assign(new Error("held"), { code: row.code }));
    },
    wait: async (ms) => waits.push(ms),
  });
  await expect(failing).rejects.toMatchObject({ code: row.code });
  expect(attempts).toBe(row.attempts);
  // Each wait comes between two attempts: nine attempts give the whole list, one attempt gives an
  // empty one.
  expect(waits).toEqual(RENAME_RETRY_MS.slice(0, row.attempts - 1));
});

test("a write that fails leaves the old target and no temporary file", async () => {
  // A folder that is not empty cannot be renamed over.
  const file = join(dir, "taken.json");
  // The temporary file is written in full before the rename fails, so this reaches the clean-up
  // after a failed `place`.
  await mkdir(file);
  await writeFile(join(file, "inside"), "old");
  await expect(writeJsonAtomic(file, { a: 1 })).rejects.toThrow();
  expect(await readdir(dir)).toEqual(["taken.json"]);

  // Here the temporary file itself cannot be made, and the missing folder must not appear.
  await expect(writeJsonInFolder(join(dir, "gone", "a.json"), {})).rejects.toMatchObject({
    code: "ENOENT",
  });
  expect(await readdir(dir)).toEqual(["taken.json"]);
});

test("JSON files are indented and end with one line feed", async () => {
  const file = join(dir, "new", "a.json");
  await writeJsonAtomic(file, { tên: ["Việt"] });
  expect(await readFile(file, "utf8")).toBe('{\n  "tên": [\n    "Việt"\n  ]\n}\n');
});

test("an exclusive file is made once, whole, without leftovers", async () => {
  const store = createNodeFileStore();
  const file = join(dir, "lock");
  const answers = await Promise.all(
    ["a", "b", "c", "d"].map((t) => store.createExclusive(file, t)),
  );
  expect(answers.filter(Boolean)).toHaveLength(1);
  // The letter at the winner's place is the text it wrote: were the second call to win, `indexOf`
  // gives 1 and the file must hold "b".
  expect(await store.readText(file)).toBe("abcd"[answers.indexOf(true)]);
  expect(await readdir(dir)).toEqual(["lock"]);
  expect(await store.isDirectory(join(file, "below"))).toBe(false);
});

test("the sweep removes only temporary files of JSON files", async () => {
  // Apart from the plain JSON file, each name misses the form in one point: capital digits, eleven
  // digits, thirteen digits, another extension, nothing before ".json". The "b" keeps the capital
  // one from being the same file as the swept one where case is ignored.
  const kept = [
    "a.json",
    "b.json.0123456789AB.tmp",
    "a.json.0123456789a.tmp",
    "a.json.0123456789abc.tmp",
    "a.txt.0123456789ab.tmp",
    ".json.0123456789ab.tmp",
  ];
  for (const name of [...kept, "a.json.0123456789ab.tmp"]) await writeFile(join(dir, name), "");
  // A folder stays even under a fitting name, and counts neither as removed nor as failed.
  await mkdir(join(dir, "c.json.0123456789ab.tmp"));
  expect(await sweepAtomicTemps(dir)).toEqual({ removed: 1, failed: 0 });
  expect((await readdir(dir)).toSorted()).toEqual([...kept, "c.json.0123456789ab.tmp"].toSorted());
  expect(await sweepAtomicTemps(join(dir, "missing"))).toEqual({ removed: 0, failed: 0 });
});
