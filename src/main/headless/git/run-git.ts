import { GitError } from "@app/core/git/vcs-port";
import type { PlatformPort } from "@app/platform/port";
import { execCollect } from "@app/platform/process-runs";
import { describeError } from "../../log/describe-error.ts";

export type GitPlatform = Pick<PlatformPort, "resolveCli" | "spawn">;

export interface GitRun {
  readonly code: number;
  readonly lines: readonly string[];
  /** The whole output; needed where NUL characters and not lines part its entries. */
  readonly text: string;
}

/** Runs git in one folder. An exit code that is not accepted is a `GitError`. */
export type Git = (args: readonly string[], accepted?: readonly number[]) => Promise<GitRun>;

export function gitIn(
  platform: GitPlatform,
  cwd: string,
  timeoutMs: number,
  exe: string | null = platform.resolveCli("git"),
): Git {
  return async (args, accepted = [0]) => {
    if (exe === null) throw new GitError("missing", null);
    const { code, lines, timedOut } = await execCollect(platform, { exe, args, cwd, timeoutMs });
    // Some systems answer 0 for a command that was ended: half of its output is no success.
    if (timedOut) throw new GitError(commandOf(args), null);
    if (code === null || !accepted.includes(code)) throw new GitError(commandOf(args), code);
    return { code, lines, text: lines.join("\n") };
  };
}

/** The command after git's own options, of which only "-c" takes a value. */
function commandOf(args: readonly string[]): string {
  const at = args.findIndex((arg, index) => !arg.startsWith("-") && args[index - 1] !== "-c");
  return args[at] ?? "";
}

/** Why work with git failed, as the log may say it: other errors than git's may name a path. */
export function gitFailure(error: unknown): string {
  if (error instanceof GitError) return error.message;
  const { code, message } = describeError(error);
  return code ?? message;
}
