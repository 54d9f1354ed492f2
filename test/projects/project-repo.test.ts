/*
 * Runs the repository helper against real git in scratch folders. inspect reports what a folder
 * is, while ensure also creates a repository where there is none and adds the app's patterns to
 * .git/info/exclude. The tests compare the returned state with what git and that file say
 * afterwards.
 */
import { mkdirSync, readFileSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createProjectRepo } from "@app/main/headless/git/project-repo";
import { createNodeFileStore } from "@app/main/headless/files/file-store";
import { brand, git, platform, put, scratchFolder, silentLog } from "./git-folder.ts";

/**
 * Takes a replacement for the lookup of command line programs, so that a test can act as a
 * computer without git.
 */
const repoWith = (resolveCli = platform.resolveCli) =>
  createProjectRepo({
    platform: { ...platform, resolveCli },
    brand,
    files: createNodeFileStore(),
    log: silentLog,
  });
const repo = repoWith();
const excluded = (root: string) => readFileSync(join(root, ".git/info/exclude"), "utf8");

test("a plain folder becomes a repository that can commit and keeps the app's files out", async () => {
  const root = scratchFolder();
  expect(await repo.inspect(root)).toEqual({ state: "failed", reason: "no_repo" });
  expect(await repo.ensure(root)).toEqual({ state: "created" });
  // No global name is set in this environment, so ensure writes one into the repository, built
  // from the brand. Reading with --local matters, since the git helper passes a name and email of
  // its own on every call.
  expect(git(root, "config", "--local", "user.name")).toBe("Work Bench");
  expect(git(root, "config", "--local", "user.email")).toBe("app@workbench.test.invalid");

  put(root, {
    ".env": "",
    "api/.env.local": "",
    ".team/state.json": "",
    ".workbench/rules.md": "",
    ".project-lock.json": "",
    "node_modules/a/index.js": "",
    "~$bao-gia.docx": "",
    "a.md": "",
  });
  expect(git(root, "status", "--porcelain", "--untracked-files=all")).toBe("?? a.md");
  const lines = excluded(root);
  const link = join(scratchFolder(), "lối tắt");
  // Reached through a link, the folder must still count as the top of its own repository, and a
  // second run must not add the patterns again.
  symlinkSync(root, link, "junction");
  expect(await repo.ensure(link)).toEqual({ state: "own" });
  expect(excluded(root)).toBe(lines);
});

test("a repository of the user's keeps its committer and its own ignored files", async () => {
  const root = scratchFolder();
  git(root, "init", "-q");
  git(root, "config", "user.email", "chi@example.invalid");
  // The last line has no line break, so appending without one would spoil *.tmp. The user's /.env
  // also stands for the app's .env pattern, which is therefore not added.
  put(root, { ".git/info/exclude": "/.env\n*.tmp" });
  await repo.ensureIdentity(root);
  expect(await repo.ensure(root)).toEqual({ state: "own" });
  expect(git(root, "config", "--local", "user.email")).toBe("chi@example.invalid");
  expect(excluded(root)).toBe(
    "/.env\n*.tmp\n.env.*\n.team/\n.workbench/\n.project-lock.json\n~$*\n",
  );
});

test("a folder inside a repository is left as it is, and so is one on a computer without git", async () => {
  const outer = scratchFolder();
  git(outer, "init", "-q");
  const before = excluded(outer);
  const inner = join(outer, "shop");
  mkdirSync(inner);
  expect(await repo.inspect(inner)).toEqual({ state: "outer_repo" });
  // Creating a repository here would nest it in the user's, and writing patterns would change the
  // outer one, so ensure only reports.
  expect(await repo.ensure(inner)).toEqual({ state: "outer_repo" });
  expect(excluded(outer)).toBe(before);

  const missing = { state: "failed", reason: "git_missing" };
  const without = repoWith(() => null);
  expect(await without.inspect(inner)).toEqual(missing);
  expect(await without.ensure(inner)).toEqual(missing);
  const gone = { state: "failed", reason: "probe_failed" };
  expect(await repo.ensure(join(outer, "không có"))).toEqual(gone);
});
