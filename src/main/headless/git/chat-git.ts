import type { VcsPort } from "@app/core/git/vcs-port";
import { gitIn } from "./run-git.ts";
import type { GitPlatform } from "./run-git.ts";
import { PLAIN_NAMES, RANGE_TAIL, createGitVcs } from "./vcs.ts";

/** Shorter than a save point's limit: somebody waits in front of what these commands answer. */
export const CHAT_GIT_TIMEOUT_MS = 60_000;

export interface ChangedFile {
  /** As on disk, with "/" between folders. */
  readonly path: string;
  readonly status: "A" | "D" | "T" | "M";
}

export interface ChatGit extends Pick<
  VcsPort,
  "isRepo" | "hasEnvFileStaged" | "commitAll" | "head"
> {
  /** The files that differ between two commits, without the team folder. */
  changes(from: string, to: string): Promise<readonly ChangedFile[]>;
  /** What changed in one file between two commits; empty unless exactly this file changed. */
  patch(from: string, to: string, file: string): Promise<string>;
  /** What is not saved yet, one line a file; empty for a clean folder. */
  status(): Promise<string>;
}

/** Save points and changes of one folder for the chat; git may be installed while the app runs. */
export function createChatGit(platform: GitPlatform, root: string): ChatGit {
  const vcs = () => createGitVcs(platform, root);
  const git = (args: readonly string[]) => gitIn(platform, root, CHAT_GIT_TIMEOUT_MS)(args);
  return {
    isRepo: () => vcs().isRepo(),
    hasEnvFileStaged: () => vcs().hasEnvFileStaged(),
    commitAll: (message) => vcs().commitAll(message),
    head: () => vcs().head(),
    async changes(from, to) {
      const names = ["diff", "--name-status", "--no-renames", "-z", from, to];
      return changedFiles((await git([...PLAIN_NAMES, ...names, ...RANGE_TAIL])).text);
    },
    async patch(from, to, file) {
      // A folder, or a pattern, would show files that nobody asked for.
      const diff = ["--literal-pathspecs", ...PLAIN_NAMES, "diff", "--no-renames"];
      const range = [from, to, "--", file];
      const named = await git([...diff, "--name-only", "-z", ...range]);
      if (named.text !== `${file}\0`) return "";
      return (await git([...diff, "--no-color", "--no-ext-diff", ...range])).text;
    },
    async status() {
      const { lines } = await git(["status", "--porcelain", "--untracked-files=all"]);
      return lines
        .map((line) => line.trimEnd())
        .filter((line) => line !== "")
        .join("\n");
    },
  };
}

/** Pairs of a status letter and a path. */
function changedFiles(output: string): readonly ChangedFile[] {
  const fields = output.split("\0");
  const files: ChangedFile[] = [];
  for (let at = 0; at + 1 < fields.length; at += 2)
    files.push({ path: fields[at + 1]!, status: statusOf(fields[at]!.trim()) });
  return files;
}

const statusOf = (letter: string): ChangedFile["status"] =>
  letter === "A" || letter === "D" || letter === "T" ? letter : "M";
