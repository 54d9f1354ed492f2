/*
 * Offers save points, branches and comparisons of one folder as calls to git. The program is
 * looked up once, when the object is made, and shared by the probe and the commands. Without it
 * `isRepo` answers false, while the commands reject with a `GitError`.
 */
import { realpathSync } from "node:fs";
import { resolve } from "node:path";
import { GitError } from "@app/core/git/vcs-port";
import type { VcsPort } from "@app/core/git/vcs-port";
import { TEAM_DIR } from "../files/team-state-store.ts";
import { holdsEnvFile, pathsToSave } from "./env-files.ts";
import { probeFolder } from "./probe-folder.ts";
import { gitIn } from "./run-git.ts";
import type { GitPlatform } from "./run-git.ts";
import { readHead, savePoint } from "./save-point.ts";

export const GIT_TIMEOUT_MS = 120_000;

/** The whole folder except the team's own files. */
export const RANGE_TAIL = ["--", ".", `:(exclude)${TEAM_DIR}`] as const;

/** Names as they are; git would write "é" as an octal number. */
export const PLAIN_NAMES = ["-c", "core.quotepath=off"] as const;

/** Save points and changes of one folder, for the team and for whatever keeps a history of its own. */
export function createGitVcs(
  platform: GitPlatform,
  projectRoot: string,
  realpath: (path: string) => string = realpathSync.native,
): VcsPort {
  const exe = platform.resolveCli("git");
  const git = gitIn(platform, projectRoot, GIT_TIMEOUT_MS, exe);
  const isRepo = async () => (await probeFolder(platform, projectRoot, realpath, exe)) === "own";
  return {
    isRepo,
    head: () => readHead(git),
    async hasEnvFileStaged() {
      // With `-z` names come unquoted and parted by NUL, as `pathsToSave` expects. Without
      // `--untracked-files=all` git would name just a new folder and not an env file inside it.
      const status = await git(["status", "--porcelain=v1", "-z", "--untracked-files=all"]);
      return holdsEnvFile(projectRoot, pathsToSave(status.text), realpath);
    },
    commitAll: (message) => savePoint(git, message),
    async branchFrom(sha, name) {
      const ref = `refs/heads/${name}`;
      // Code 1 means that the name is free, so it is accepted here; code 0 means that it is taken.
      const known = await git(["rev-parse", "--verify", "--quiet", ref], [0, 1]);
      if (known.code === 0) throw new GitError("branch_exists", null);
      await git(["switch", "-q", "-c", name, sha]);
    },
    async diff(fromSha) {
      // Both ends are commits, so work that is not saved yet does not show up.
      const range = [`${fromSha}..HEAD`, ...RANGE_TAIL];
      const names = await git(["diff", "--name-only", ...range]);
      const stat = await git(["diff", "--stat", ...range]);
      const patch = await git(["diff", ...range]);
      return { changedFiles: filled(names.lines), stat: stat.text, patch: patch.text };
    },
    async changedNames(fromSha) {
      // With a single commit git compares against the working folder, so unsaved edits count too.
      // New files that git doesn't track are missing from that and come from `ls-files`; the set
      // drops names found in both.
      const tracked = await git([...PLAIN_NAMES, "diff", "--name-only", fromSha, ...RANGE_TAIL]);
      const others = ["ls-files", "--others", "--exclude-standard", ...RANGE_TAIL];
      const untracked = await git([...PLAIN_NAMES, ...others]);
      return [...new Set(filled([...tracked.lines, ...untracked.lines]))];
    },
    async excludeFile() {
      // Inside an outer repository git would name that one's file, and a caller would then write
      // to it.
      if (!(await isRepo())) return null;
      const place = ["rev-parse", "--path-format=absolute", "--git-path", "info/exclude"];
      const file = (await git(place)).lines[0]?.trim() ?? "";
      return file === "" ? null : resolve(file);
    },
  };
}

const filled = (lines: readonly string[]): string[] =>
  lines.map((line) => line.trim()).filter((line) => line !== "");
