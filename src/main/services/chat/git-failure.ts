import { GitError } from "@app/core/git/vcs-port";
import { describeError } from "../../log/describe-error.ts";

/** Why work with git failed, as the log may say it: other errors than git's may name a path. */
export function gitFailure(error: unknown): string {
  if (error instanceof GitError) return error.message;
  const { code, message } = describeError(error);
  return code ?? message;
}
