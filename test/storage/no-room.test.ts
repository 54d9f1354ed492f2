/*
 * Checks that a write which can't be done leaves the old file untouched, once for want of room and
 * once for want of the right to write. The first case runs in a child process, because a limit on
 * file size would hit the test runner too. The second stays in this process, which takes no
 * writer's grant.
 */
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { openPersisted } from "@app/main/persisted/open-persisted";
import { afterEach, beforeEach, expect, test } from "vitest";
import { childProgram, ended, nextMessage } from "./child-program.ts";
import { historyOf, lineOf } from "./restless-files.ts";

let dir = "";
beforeEach(() => {
  dir = mkdtempSync(path.join(tmpdir(), "no-room-"));
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

const read = (name: string) => readFileSync(path.join(dir, name), "utf8");

test.skipIf(process.platform === "win32")(
  "a write that finds no room leaves the file as it was, and nothing beside it",
  async () => {
    for (const name of ["plain.txt", "at-once.txt"]) writeFileSync(path.join(dir, name), "old");
    const history = historyOf(dir);
    const first = `${JSON.stringify(lineOf(1))}\n`;
    mkdirSync(path.dirname(history), { recursive: true });
    writeFileSync(history, first);

    const program = await childProgram("full-disk");
    try {
      const child = program.startWithLittleRoom(dir);
      // The answers stand in the order of the writes in full-disk.ts: three that are too long,
      // then a short line that fits.
      expect(await nextMessage(child)).toEqual(["EFBIG", "EFBIG", "EFBIG", "written"]);
      await ended(child);
    } finally {
      program.remove();
    }
    expect([read("plain.txt"), read("at-once.txt")]).toEqual(["old", "old"]);
    expect(readFileSync(history, "utf8")).toBe(`${first}${JSON.stringify(lineOf(2))}\n`);
    // The exact list would show any temporary file left behind; "chats" is the history's folder.
    expect(readdirSync(dir)).toEqual(["at-once.txt", "chats", "plain.txt"]);
  },
);

test("a process without the right to write reads old files, and leaves them as they are", async () => {
  const file = path.join(dir, "tasks.json");
  const old = '{"version":1,"projects":{}}';
  writeFileSync(file, old);
  const tasks = openPersisted("P3", file);
  // The value is brought from version 1 to 5 in memory only; the last check finds the old text
  // still in the file.
  expect((await tasks.read()).value).toEqual({ version: 5, projects: {} });
  await expect(tasks.remove()).rejects.toMatchObject({ code: "read_only", row: "P3" });
  expect([readdirSync(dir), read("tasks.json")]).toEqual([["tasks.json"], old]);
});
