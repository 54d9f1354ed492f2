import { realpathSync } from "node:fs";
import { resolve } from "node:path";
import { runCapture } from "@app/platform/process-runs";
import type { GitPlatform } from "./run-git.ts";

/** How a folder stands to git: the top of a repository, somewhere inside one, or neither. */
export type FolderState = "own" | "outer" | "none" | "git_missing" | "failed";

const PROBE_TIMEOUT_MS = 60_000;

/** That there is no repository is told by git's text alone, so that text must be in English. */
const IN_ENGLISH = { LC_ALL: "C", LANGUAGE: "C" };

export async function probeFolder(
  platform: GitPlatform,
  folder: string,
  realpath: (path: string) => string = realpathSync.native,
  exe: string | null = platform.resolveCli("git"),
): Promise<FolderState> {
  if (exe === null) return "git_missing";
  const args = ["rev-parse", "--show-toplevel"];
  const request = { exe, args, cwd: folder, env: IN_ENGLISH };
  const run = await runCapture(platform, request, PROBE_TIMEOUT_MS);
  if (run.timedOut) return "failed";
  if (run.code !== 0) return /not a git repository/i.test(run.stderr) ? "none" : "failed";
  const top = run.lines[0]?.trim() ?? "";
  if (top === "") return "failed";
  // Git names the real folder, so the project's path is followed too: else one that is reached
  // through a link or a short name would get no save points.
  const name = (path: string) => realOrResolved(path, realpath).toLowerCase();
  return name(top) === name(folder) ? "own" : "outer";
}

/** Some drives of Windows can't tell a real path; there the path as given must do. */
function realOrResolved(path: string, realpath: (path: string) => string): string {
  try {
    return realpath(path);
  } catch {
    return resolve(path);
  }
}
