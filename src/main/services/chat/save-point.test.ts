/*
 * Checks takeSavePoint against a scripted git: that calls for one folder wait for each other, and
 * which commit is told when there is little or nothing to keep.
 */
import { expect, test } from "vitest";
import type { ChatGit } from "../../headless/git/chat-git.ts";
import { takeSavePoint } from "./save-point.ts";
import { scriptedGit } from "./testing/scripted-chat.ts";

const log = { info: () => {}, warn: () => {}, error: () => {} };
const deps = { log, messages: (key: string) => key };
const of = (folder: string) => ({ folder, projectId: "p", step: "before", request: "" }) as const;

test("two chats in one folder never commit at the same time", async () => {
  let busy = 0;
  let most = 0;
  const { git } = scriptedGit({
    async commitAll() {
      most = Math.max(most, ++busy);
      // Gives the event loop a turn while busy is 1. A second commit that did not queue would come
      // in here and raise most to 2.
      await new Promise((resolve) => setImmediate(resolve));
      busy -= 1;
      return "c1";
    },
  });
  // The two paths differ only in case and must still share one queue.
  const both = ["/a/Shop", "/a/shop"].map((folder) => takeSavePoint(deps, git, of(folder)));
  expect(await Promise.all(both)).toEqual([
    { ok: true, commit: "c1" },
    { ok: true, commit: "c1" },
  ]);
  expect(most).toBe(1);
});

// With a clean status the existing head is told and no commit made; without a head a first commit
// is made all the same.
test.each<[string, Partial<ChatGit>, string | null]>([
  ["a folder within another's history", { isRepo: async () => false }, null],
  ["nothing new", { status: async () => "" }, "cccccc0"],
  ["an empty new folder", { status: async () => "", head: async () => null }, "cccccc1"],
])("%s", async (_case, changes, commit) => {
  const { git } = scriptedGit(changes);
  expect(await takeSavePoint(deps, git, of("/b"))).toMatchObject({ ok: true, commit });
});
