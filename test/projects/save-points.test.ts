/*
 * Checks the git layer by running real git in a fresh repository for each test, and comparing what
 * the layer answers with what git and the disk show. Most tests write files with `put`, make a
 * save point with `commitAll`, and use the hash it returns as the handle for later calls. `root`
 * is shared and replaced before each test, so nothing may read it while the tests are still being
 * declared.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, utimesSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { createChatGit } from "@app/main/headless/git/chat-git";
import { excludeTeamDir } from "@app/main/headless/git/team-exclude";
import { createGitVcs } from "@app/main/headless/git/vcs";
import { createNodeFileStore } from "@app/main/headless/files/file-store";
import { git, platform, put, scratchFolder } from "./git-folder.ts";

const vcsOf = (root: string) => createGitVcs(platform, root);
let root: string;

beforeEach(() => {
  root = scratchFolder();
  git(root, "init", "-q");
});

test("a save point keeps everything but the team folder, and with nothing new it is the last one", async () => {
  const vcs = vcsOf(root);
  expect(await vcs.head()).toBeNull();
  const first = await vcs.commitAll("điểm đầu");
  expect(first).toMatch(/^[0-9a-f]{40}$/); // also an empty folder has something to go back to
  // With nothing to save, the hash of the last commit comes back and no new commit is made.
  expect(await vcs.commitAll("không có gì mới")).toBe(first);

  // The team folder is committed by hand, and in another case. The next save point has to take it
  // out of the index, while the file itself stays on disk.
  put(root, { "bán hàng/giá.md": "10", ".Team/state.json": "{}" });
  git(root, "add", "-A");
  git(root, "commit", "-qm", "with the team folder, by hand");
  await vcs.commitAll("điểm hai");
  expect(git(root, "ls-files")).toBe("bán hàng/giá.md");
  expect(existsSync(join(root, ".Team/state.json"))).toBe(true);
  expect(git(root, "log", "-1", "--format=%s %an")).toBe("điểm hai sandrel");

  // Until here the repository had no name of its own set and the author was `sandrel`; once it has
  // one, that name is used.
  git(root, "config", "user.email", "chi@example.invalid");
  git(root, "config", "user.name", "Chị Hoa");
  put(root, { "b.md": "1" });
  await vcs.commitAll("điểm ba");
  expect(git(root, "log", "-1", "--format=%an")).toBe("Chị Hoa");
});

/**
 * Commits the file by plain git, past the code under test. The `-f` takes it in even where an
 * ignore rule matches.
 */
const tracked = (name: string) => {
  put(root, { [name]: "KEY=1" });
  git(root, "add", "-Af");
  git(root, "commit", "-qm", "tracked");
};

// Each row holds a name, the expected answer and a change to make. The changes are functions
// because `root` has no value yet when the table is built.
test.each<[string, boolean, () => void]>([
  ["a new one in another case", true, () => put(root, { "api/.ENV": "KEY=1" })],
  [
    "a change of one that is tracked",
    true,
    () => (tracked(".env"), put(root, { ".env": "KEY=2" })),
  ],
  [
    "one that a link leads to",
    true,
    () => {
      // The secret file itself is ignored, but `notes.txt` is not, and it leads to the same
      // content.
      put(root, { ".gitignore": ".env", ".env": "KEY=1" });
      symlinkSync(".env", join(root, "notes.txt"));
    },
  ],
  ["a file renamed to one", true, () => (tracked("a.txt"), void git(root, "mv", "a.txt", ".env"))],
  ["a file that was one before", false, () => (tracked(".env"), void git(root, "mv", ".env", "a"))],
  ["one taken out of the folder", false, () => (tracked(".env"), rmSync(join(root, ".env")))],
  ["one taken out by git", false, () => (tracked(".env"), void git(root, "rm", "-q", ".env"))],
  [
    "one that stays on disk, no longer tracked",
    true,
    () => {
      tracked(".env");
      // `--cached` takes the file out of the index alone. It is then untracked and not ignored, so
      // the next save point would add it again.
      git(root, "rm", "-q", "--cached", ".env");
    },
  ],
  ["an example", false, () => put(root, { ".env.example": "KEY=" })],
  ["an ignored one", false, () => put(root, { ".gitignore": ".env", ".env": "KEY=1" })],
])("a save point would take in a file of secrets: %s, %s", async (_name, expected, change) => {
  change();
  expect(await vcsOf(root).hasEnvFileStaged()).toBe(expected);
});

test("a folder is a repository only at its top, whatever way leads to it", async () => {
  const link = join(scratchFolder(), "lối tắt");
  // The `junction` type matters on Windows only, where it makes a folder link without special
  // rights; elsewhere Node ignores it.
  symlinkSync(root, link, "junction");
  put(root, { "trong/a.md": "" });
  expect(await vcsOf(link).isRepo()).toBe(true);
  // Git itself would answer from inside `trong` too, since it searches upwards; here a folder
  // below the top does not count.
  expect(await vcsOf(join(root, "trong")).isRepo()).toBe(false);
  expect(await vcsOf(scratchFolder()).isRepo()).toBe(false);

  // Without a git program the two questions get a quiet answer, false and null, while `head`
  // rejects and says that git is missing.
  const none = createGitVcs({ ...platform, resolveCli: () => null }, root);
  expect(await none.isRepo()).toBe(false);
  expect(await none.excludeFile()).toBeNull();
  await expect(none.head()).rejects.toThrow("git_failed:missing:null");
});

test("the changes between two save points are told by file, and one file's patch by its exact name", async () => {
  const chat = createChatGit(platform, root);
  put(root, {
    "cũ.md": "một\n",
    "link.md": "x",
    "a[1].md": "1\n",
    "a1.md": "1\n",
    ".env": "KEY=1\n",
  });
  const from = (await chat.commitAll("trước"))!;
  git(root, "mv", "cũ.md", "mới.md");
  rmSync(join(root, "link.md"));
  // A plain file becomes a link under the same name, which git tells as a change of type, `T`, not
  // of content.
  symlinkSync("mới.md", join(root, "link.md"));
  put(root, { "a[1].md": "2\n", "a1.md": "2\n", ".env": "KEY=2\n", ".team/state.json": "{}" });
  expect((await chat.status()).split("\n")).toContain(" M .env");
  const to = (await chat.commitAll("sau"))!;
  expect(await chat.status()).toBe("?? .team/state.json");

  // The rename comes out as one file deleted and one added. The order is by character code, so
  // `a1.md` stands before `a[1].md`: `1` is lower than `[`.
  expect(await chat.changes(from, to)).toEqual([
    { path: ".env", status: "M" },
    { path: "a1.md", status: "M" },
    { path: "a[1].md", status: "M" },
    { path: "cũ.md", status: "D" },
    { path: "link.md", status: "T" },
    { path: "mới.md", status: "A" },
  ]);
  // Read as a pattern, `a[1].md` would match `a1.md` and miss the file with the brackets, so the
  // name has to be taken literally.
  const patch = await chat.patch(from, to, "a[1].md");
  expect(patch).toContain("-1\n+2");
  expect(patch).not.toContain("a1.md");
  // Git would read these as the whole folder, a wildcard and a match without regard to case. As
  // exact names they fit no changed file, so the patch is empty.
  for (const wide of [".", "*", ":(icase).ENV", "a1.md/"])
    expect(await chat.patch(from, to, wide)).toBe("");
});

test("an old save point becomes a branch of its own, and a name is taken once", async () => {
  const vcs = vcsOf(root);
  put(root, { "a.md": "1\n" });
  const first = (await vcs.commitAll("một"))!;
  put(root, { "a.md": "2\n" });
  const second = (await vcs.commitAll("hai"))!;
  put(root, { "a.md": "3\n", "thêm.md": "" });

  // `diff` tells of tracked files, while `changedNames` also includes the new file that git does
  // not track yet.
  expect(await vcs.diff(first)).toMatchObject({ changedFiles: ["a.md"] });
  expect(await vcs.changedNames(first)).toEqual(["a.md", "thêm.md"]);
  // The open work is saved first, so the move to the old save point finds a clean folder.
  await vcs.commitAll("ba");
  await vcs.branchFrom(first, "restore/1");
  expect(readFileSync(join(root, "a.md"), "utf8")).toBe("1\n");
  expect(await vcs.head()).toBe(first);
  await expect(vcs.branchFrom(second, "restore/1")).rejects.toThrow(
    "git_failed:branch_exists:null",
  );
});

test("a git that died at its work holds up no later save point, one at work does", async () => {
  const lock = join(root, ".git/index.lock");
  // An `index.lock` is how git marks that it is writing the index. While a fresh one lies there,
  // `git add` gives up with code 128.
  put(root, { "a.txt": "1", ".git/index.lock": "" });
  await expect(vcsOf(root).commitAll("x")).rejects.toThrow(/^git_failed:add:128$/);
  // `utimesSync` counts in seconds, so the milliseconds are divided before an hour, 3,600 seconds,
  // is taken off. At that age the lock no longer stops a commit, and it is gone afterwards.
  const anHourAgo = Date.now() / 1_000 - 3_600;
  utimesSync(lock, anHourAgo, anHourAgo);
  await vcsOf(root).commitAll("x");
  expect([git(root, "ls-files"), existsSync(lock)]).toEqual(["a.txt", false]);
});

test("a failed commit is told by its command, without a word of git's", async () => {
  git(root, "config", "core.hooksPath", join(root, "no/../hooks"));
  put(root, { "hooks/pre-commit": "#!/bin/sh\necho secret >&2\nexit 1\n" });
  // Sets the executable bit in the index; the checkout below then writes the file anew with that
  // mode, so that git will run the hook.
  git(root, "update-index", "--add", "--chmod=+x", "hooks/pre-commit");
  git(root, "checkout-index", "-f", "hooks/pre-commit");
  // The pattern is anchored at both ends, so the hook's `secret` would fail the test if it got
  // into the message.
  await expect(vcsOf(root).commitAll("x")).rejects.toThrow(/^git_failed:commit:1$/);
});

test("the team folder is excluded by one line, once", async () => {
  const files = createNodeFileStore();
  const list = join(root, ".git/info/exclude");
  mkdirSync(join(root, ".git/info"), { recursive: true });
  // The list ends without a line break, so one has to be added before the new line, or the two
  // would run together as `*.tmp/.team/`.
  put(root, { ".git/info/exclude": "*.tmp" });
  expect(await excludeTeamDir(vcsOf(root), files)).toBe(true);
  // The second call still answers true but adds no second line.
  expect(await excludeTeamDir(vcsOf(root), files)).toBe(true);
  expect(readFileSync(list, "utf8")).toBe("*.tmp\n/.team/\n");
  expect(await excludeTeamDir(vcsOf(scratchFolder()), files)).toBe(false);
});
