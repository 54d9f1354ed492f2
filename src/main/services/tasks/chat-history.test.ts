/*
 * Tests the chat history against real files in a data folder made for each test. Small byte limits
 * make cutting and paging happen after a few records, and a clock that moves one second per call
 * makes the times predictable. The text lengths are chosen to fall just inside or outside those
 * limits, so a change to the record format can shift the results.
 */
import { existsSync, mkdirSync, readFileSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import { expect, test } from "vitest";
import { dataFolder } from "../../persisted/testing/data-folder.ts";
import { createChatHistory } from "./chat-history.ts";
import type { ChatHistoryDeps, NewChatRecord } from "./chat-history.ts";

async function setUp(sizes: Partial<ChatHistoryDeps> = {}) {
  // Not created here, so a test can tell whether anything was written.
  const dir = join(await dataFolder(), "chats");
  const warned: string[] = [];
  const log = { info: () => {}, warn: (event: string) => void warned.push(event), error: () => {} };
  // Moves on before it is read: the first record is stamped 00:00:01.
  let at = Date.UTC(2026, 0, 1);
  return {
    dir,
    warned,
    history: createChatHistory({ dir, log, now: () => (at += 1_000), ...sizes }),
  };
}

const user = (text: string): NewChatRecord => ({
  type: "user",
  text,
  attachments: [],
  profileId: "claude:default",
});
/**
 * Takes about 76 bytes more in the file than its text; a short user message takes about 113 in
 * all.
 */
const answer = (length: number): NewChatRecord => ({
  type: "text",
  runId: "r",
  text: "a".repeat(length),
});
/**
 * Holds just the fields that the listing reads, hence the cast.
 */
const closedTask = (id: string, closedAt: string) =>
  ({ id, createdAt: "2025-01-01", closedAt }) as TaskRecord;

test("a long history loses whole messages, the oldest first", async () => {
  const { history } = await setUp({ maxBytes: 4_000, keepBytes: 2_600 });
  const said = async () =>
    (await history.read("p", "t")).flatMap((record) => (record.type === "user" ? record.text : []));
  await history.append("p", "t", answer(4_500)); // Before any message, and too long by itself.
  // Without a message there is no place to cut, so the file stays over its limit.
  expect(await history.read("p", "t")).toHaveLength(1);
  for (const [text, length] of [
    ["một", 1_500],
    ["hai", 1_000],
    ["ba", 300],
  ] as const) {
    // The first message gives a place to cut, and the long answer before it goes. The three
    // exchanges then come to about 3,370 bytes, under the limit.
    await history.append("p", "t", user(text));
    await history.append("p", "t", answer(length));
  }
  expect(await said()).toEqual(["một", "hai", "ba"]);
  // Brings the file to about 4,140 bytes, over 4,000. Counted from the end, "ba" with both its
  // answers takes about 1,260 and "hai" makes it 2,450, which fits in 2,600; "một" does not.
  await history.append("p", "t", answer(700));
  expect(await said()).toEqual(["hai", "ba"]);
});

test("a page gets the latest messages whole, or the end of one that is too long", async () => {
  const { history } = await setUp({ readBytes: 2_600 });
  for (const text of ["một", "hai", "ba"]) {
    await history.append("p", "t", user(text));
    await history.append("p", "t", answer(700));
  }
  // Going back, the budget reaches the answer to "một" but not its message, so the page starts at
  // the next message, "hai".
  expect((await history.read("p", "t"))[0]).toMatchObject({ text: "hai" });
  // Three answers take about 2,330 bytes and a fourth would pass 2,600. No message lies among
  // them, so the page starts in the middle of the exchange.
  for (let n = 0; n < 5; n++) await history.append("p", "t", answer(700));
  expect((await history.read("p", "t")).map(({ type }) => type)).toEqual(["text", "text", "text"]);
});

test("what cannot be written is told in the log, and only a strict writer hears of it", async () => {
  const { dir, history, warned } = await setUp();
  const bad = { ...user("x"), attachments: Array.from({ length: 21 }, () => "a") } as NewChatRecord;
  await history.append("p", "t", bad);
  await expect(history.append("p", "t", bad, { strict: true })).rejects.toThrow();
  // Both failures are logged; `strict` only adds the throw.
  expect(warned.filter((event) => event === "chat_history_write_failed")).toHaveLength(2);
  await history.append("p", "..", user("x"));
  await history.append("../x", "t", user("x"));
  // Ids that could lead out of the folder are ignored without an error, and not even the chats
  // folder was made.
  expect([await history.read("p", "../p/t"), existsSync(dir)]).toEqual([[], false]);
});

test("closed chats are listed newest first, and read", async () => {
  const { dir, history } = await setUp();
  await history.append("p", "t1", user("Đổi giá"));
  await history.append("p", "t2", answer(5));
  mkdirSync(join(dir, "p.archive"));
  // The copied line keeps its time, which is where the dates of "a1" come from, as no task is
  // known for it.
  const old = readFileSync(join(dir, "p", "t1.jsonl"), "utf8").replace("Đổi giá", "Cũ");
  writeFileSync(join(dir, "p.archive", "a1.jsonl"), old);
  const tasks = [closedTask("t1", "2026-02-01"), closedTask("t2", "2026-03-01")];
  // "t3" has no file and is left out; "t2" has no user message and so no `firstUser`.
  expect(await history.listArchived("p", [...tasks, closedTask("t3", "2026-04-01")])).toEqual([
    { archiveId: "t2", createdAt: "2025-01-01", closedAt: "2026-03-01" },
    { archiveId: "t1", firstUser: "Đổi giá", createdAt: "2025-01-01", closedAt: "2026-02-01" },
    {
      archiveId: "a1",
      firstUser: "Cũ",
      createdAt: "2026-01-01T00:00:01.000Z",
      closedAt: "2026-01-01T00:00:01.000Z",
    },
  ]);
  expect(await history.readArchived("p", "t1")).toMatchObject([{ text: "Đổi giá" }]);
  // Not among the project's own chats, so it is found in the archive folder.
  expect(await history.readArchived("p", "a1")).toMatchObject([{ text: "Cũ" }]);
});

test("a history is copied only to a task that has none, and goes with its project", async () => {
  const { dir, history } = await setUp();
  await history.append("p", "t", user("x"));
  expect(await history.copyFile("p", "t", "q", "t")).toBe("copied");
  await expect(history.copyFile("p", "t", "q", "t")).rejects.toMatchObject({ code: "EEXIST" });
  expect(await history.copyFile("p", "none", "q", "u")).toBe("none");
  // Neither a temporary file nor anything for "u" is left behind.
  expect(readdirSync(join(dir, "q"))).toEqual(["t.jsonl"]);
  await history.removeProject("p");
  // Removing a project that is already gone does nothing.
  await history.removeProject("p");
  expect(readdirSync(dir)).toEqual(["q"]);
});
