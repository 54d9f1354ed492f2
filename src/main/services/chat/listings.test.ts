/*
 * Checks file search and command listing against small trees written to disk, and the quota rule
 * against fixed marks and a fixed clock. The first two tests each ask for a data folder, fill it
 * through one helper and compare whole lists, so order counts as well as content.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { dataFolder } from "../../persisted/testing/data-folder.ts";
import { quotaBlocks } from "./account-marks.ts";
import { listFiles } from "./file-search.ts";
import { describe as describeCommand, listCommands } from "./slash-commands.ts";

/**
 * Parent folders are made first because writeFileSync creates none; a name used twice is
 * overwritten.
 */
function put(root: string, files: Readonly<Record<string, string>>): void {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), text);
  }
}

test("a few letters find files by their own name first", async () => {
  const root = join(await dataFolder(), "p");
  const names = ["reader/x.txt", "docs/ReadMe.md", "node_modules/read.js", ".git/read", "a.txt"];
  put(root, Object.fromEntries(names.map((name) => [name, ""])));
  // ReadMe.md matches by its own name whatever the case, so it precedes x.txt, which matches only
  // through its folder.
  expect(await listFiles(root, "read")).toEqual(["docs/ReadMe.md", "reader/x.txt"]);
  // Of the five files, those under node_modules and .git stay out even when nothing is searched
  // for.
  expect(await listFiles(root, "")).toHaveLength(3);
  expect(await listFiles(join(root, "gone"), "")).toEqual([]);
  // Now 42 files match, the 40 new ones and the two from before, yet 30 come back.
  put(root, Object.fromEntries(Array.from({ length: 40 }, (_, n) => [`read${n}`, ""])));
  expect(await listFiles(root, "read")).toHaveLength(30);
});

test("the project's commands win over the account's", async () => {
  const root = await dataFolder();
  const said = (text: string) => `---\nname: x\ndescription: "${text}"\n---\nDo it.\n`;
  put(root, {
    "p/.claude/commands/git/commit.md": said("project"),
    "p/.claude/skills/menu/SKILL.md": said("skill"),
    "p/.claude/skills/empty/notes.md": "",
    "a/commands/git/commit.md": said("account"),
    "a/commands/plain.md": "No front matter\n---\ndescription: x\n---\n",
  });
  // A subfolder becomes a prefix with a colon, and the front matter's name x is ignored. A skill
  // folder without SKILL.md is not listed, and plain.md gets no description because its dashes
  // don't open the file.
  const listed = await listCommands("claude", join(root, "p"), join(root, "a"));
  expect(listed).toEqual([
    { name: "compact" },
    { name: "git:commit", description: "project" },
    { name: "menu", description: "skill" },
    { name: "plain" },
  ]);
  expect(await listCommands("antigravity", join(root, "p"))).toEqual([{ name: "compact" }]);
  expect(await listCommands("codex", join(root, "p"))).toEqual([]);
  // Windows line ends and spaces around the value must not reach the description.
  expect(describeCommand("---\r\ndescription:  Đổi giá \r\n---")).toBe("Đổi giá");
  expect(describeCommand("---\ndescription: never closed")).toBe("");
});

// A mark without a readable end blocks; otherwise the end must still lie ahead, here twelve hours
// after the clock against twelve before.
test.each([
  [undefined, false],
  [{}, true],
  [{ until: "soon" }, true],
  [{ until: "2026-01-02T00:00:00Z" }, true],
  [{ until: "2026-01-01T00:00:00Z" }, false],
])("an account marked %j is out of quota: %s", (mark, blocks) => {
  expect(quotaBlocks(mark, Date.parse("2026-01-01T12:00:00Z"))).toBe(blocks);
});
