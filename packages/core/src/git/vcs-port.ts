/** How the business rules keep a folder's history. Failures are `GitError`s. */
export interface VcsPort {
  /** The folder itself is a repository's top, not a folder inside one. */
  isRepo(): Promise<boolean>;
  /** Null while there is no commit. */
  head(): Promise<string | null>;
  /** A save point now would take in a file of secrets. */
  hasEnvFileStaged(): Promise<boolean>;
  /** Saves everything but the team folder. With nothing to save, the answer is the commit there is. */
  commitAll(message: string): Promise<string | null>;
  /** The folder goes on working on a new branch that begins at an old commit. */
  branchFrom(sha: string, name: string): Promise<void>;
  /** What the commits since then changed. */
  diff(fromSha: string): Promise<VcsDiff>;
  /** What is different in the folder now, files that are not saved yet included. */
  changedNames(fromSha: string): Promise<readonly string[]>;
  /** The list of ignored files that stays on this computer; null without a repository. */
  excludeFile(): Promise<string | null>;
}

export interface VcsDiff {
  readonly changedFiles: readonly string[];
  readonly stat: string;
  readonly patch: string;
}

/** The message names the git command and its exit code, never a path or git's own text. */
export class GitError extends Error {
  override readonly name = "GitError";

  constructor(command: string, exitCode: number | null) {
    super(`git_failed:${command}:${exitCode}`);
  }
}
