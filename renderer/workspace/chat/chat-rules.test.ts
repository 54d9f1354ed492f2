/*
 * Pins down the plain functions behind the chat with tables and small worked cases, from reading
 * file links to choosing what helps after an error. They are called directly with values, without
 * a page or a bridge, so the tests share no state and can run in any order.
 */
import { expect, test } from "vitest";
import { formatUsd } from "../../kit/number-text.ts";
import type { TranscriptCard } from "./card-kinds.ts";
import { insertMention, mentionQuery, slashMatches } from "./composer/suggestions.ts";
import { mergeContextMeter } from "./run/context-reading.ts";
import { errorCardActions, retryTextOf, sameErrorCount } from "./run/error-recovery.ts";
import { stepLabel } from "./run/step-label.ts";
import { parseFileLink } from "./transcript/file-link.ts";
import { patchLines } from "./transcript/patch-lines.ts";

// The second column is the project's root, and `undefined` means the link is not opened. Line
// marks such as `#L10-L12` or `:3:1` are cut off. A Windows root matches whatever its case and
// slashes, a Unix root only exactly, and it has to end at a folder: `D:/Bepmay` is not inside
// `D:/Bep`.
test.each([
  ["./docs/plan.md#L10-L12", "", "docs/plan.md"],
  ["D:\\Bep\\gia\\Bang Gia.XLSX:3:1", "d:/bep", "gia/Bang Gia.XLSX"],
  ["<file:///D:/Bep/th%E1%BB%B1c%20%C4%91%C6%A1n.md>", "D:\\Bep\\", "thực đơn.md"],
  ["/home/linh/bep/gia.csv", "/home/linh/bep", "gia.csv"],
  ["/home/linh/BEP/gia.csv", "/home/linh/bep", undefined],
  ["D:/Bepmay/gia.csv", "D:/Bep", undefined],
  ["file://server/share/gia.csv", "", undefined],
  ["../gia.csv", "", undefined],
  [".env/gia.csv", "", undefined],
  ["node_modules/a.json", "", undefined],
  ["con.txt", "", undefined],
  ["PROGRA~1/a.txt", "", undefined],
  ["https://example.com/a.md", "", undefined],
  ["cai-dat.exe", "", undefined],
  ["README", "", undefined],
])("the link %j in %j opens %j", (link, root, path) => {
  expect(parseFileLink(link, root)).toBe(path);
});

// A target outside the project, whether absolute or reached by `..`, gets the key ending in `Any`.
// For the web, a bare host has its own key and a full address gets the general one.
test.each([
  ["read", "docs/plan.md", "ui.chat.step.read"],
  ["read", "C:\\Users\\Linh\\plan.md", "ui.chat.step.readAny"],
  ["edit", "../../plan.md", "ui.chat.step.editAny"],
  ["web", "example.com", "ui.chat.step.webHost"],
  ["web", "https://example.com/a?key=1", "ui.chat.step.web"],
  ["other", "Task", "ui.chat.step.agent"],
] as const)("tells the step %s %s by %s", (kind, target, key) => {
  expect(stepLabel(kind, target).key).toBe(key);
});

// Four decimals, without grouping of thousands. 0.00004 would round to zero, so it is written as
// less than 0.0001; only a true 0 appears as zero.
test.each([
  [0, "en", "0.0000"],
  [0.00004, "vi", "<0,0001"],
  [0.00015, "en", "0.0002"],
  [1234.5, "vi-VN", "1234,5000"],
])("writes %f dollars in %s as %s", (amount, locale, text) => {
  expect(formatUsd(amount, locale)).toBe(text);
});

test("offers commands and files for what is being typed", () => {
  const commands = [{ name: "compact" }, { name: "Copy" }, { name: "gia" }];
  expect(slashMatches("/CO", commands)).toEqual(commands.slice(0, 2));
  // A space ends the command name, so nothing is offered any more.
  expect(slashMatches("/co x", commands)).toEqual([]);
  expect(mentionQuery("sửa @gi")).toBe("gi");
  // An `@` straight after a letter belongs to an address, not to a mention.
  expect(mentionQuery("linh@gi")).toBeUndefined();
  expect(insertMention("sửa @gi", "bảng giá.md", "claude")).toBe('sửa @"bảng giá.md" ');
  expect(insertMention("sửa @gi", "gia.md", "codex")).toBe("sửa gia.md ");
});

test("another model's window says nothing about this one's", () => {
  const first = mergeContextMeter(
    undefined,
    { type: "context", usedTok: 1, windowTok: 200_000 },
    "a",
  );
  // The second reading brings no window. With the same model the known 200,000 is kept, with
  // another it is dropped.
  expect(mergeContextMeter(first, { type: "context", usedTok: 2 }, "a").windowTok).toBe(200_000);
  expect(mergeContextMeter(first, { type: "context", usedTok: 2 }, "b")).toEqual({ usedTok: 2 });
});

test("an answer in between starts the count of failures afresh", () => {
  const failed = (id: number): TranscriptCard => ({
    id,
    kind: "error",
    runId: `r${id}`,
    category: "network",
  });
  const cards: readonly TranscriptCard[] = [
    { id: 1, kind: "user", text: "Gửi bài", attachments: 0 },
    failed(2),
    { id: 3, kind: "text", runId: "ok", text: "Xong" },
    failed(4),
    failed(5),
  ];
  // Card 3 is an answer, so the failure on card 4 counts as 1 again and card 5 makes it 2. The
  // user's text is offered only on the last failure.
  expect([2, 4, 5].map((id) => sameErrorCount(cards, id))).toEqual([1, 1, 2]);
  expect([2, 4, 5].map((id) => retryTextOf(cards, id))).toEqual([undefined, undefined, "Gửi bài"]);
});

test("a change is shown with all its lines, also those that look like git's own", () => {
  const head = "diff --git a/x b/x\nindex 1..2 100644\n--- a/x\n+++ b/x\n";
  // A removed line that itself begins with `--` looks like git's `---` header, so headers may only
  // be recognised before the first `@@`. The empty string in the result marks the border between
  // two hunks.
  const body =
    "@@ -1,2 +1 @@\n--- giá cũ\n+++ giá mới\n\\ No newline at end of file\n@@ -9 +9 @@\n-a";
  expect(patchLines(head + body)).toEqual(["--- giá cũ", "+++ giá mới", "", "-a"]);
  expect(patchLines("diff --git a/x.png b/x.png\nBinary files differ\n")).toBeUndefined();
});

// Category alone doesn't decide: `cli_crashed` leads to different help depending on its detail,
// and a failed API key can't be mended by logging in again.
test.each([
  [{ category: "auth" }, ["loginAgain", "retry"]],
  [{ category: "auth", mode: "apiKey" }, ["openAccounts"]],
  [{ category: "cli_crashed", detail: "cli_too_old" }, ["openHealth"]],
  [{ category: "cli_crashed", detail: "resume_refused" }, ["newConversation", "retry"]],
  [{ category: "timeout", detail: "codex_sandbox" }, ["codexSandboxGuide", "retry"]],
] as const)("%j is helped by %j", (card, actions) => {
  expect(errorCardActions(card)).toEqual(actions);
});
