/*
 * Brings a project folder to the point where git can keep its history: it probes how the folder
 * stands to git, creates a repository where there is none, gives it a committer and lists the
 * app's own files as ignored. `ensure` drives these steps and ends with a cleanup of old memory
 * files. Apart from the probe, git commands go through one helper that turns a failure into null.
 * Inspecting and ensuring answer with a state, while `ensureIdentity` may reject when called
 * directly.
 */
import { dirname, resolve } from "node:path";
import type { FileStore } from "@app/core/files/file-store";
import { cleanupLegacyMemory } from "@app/core/memory/legacy-memory";
import { appFolderName } from "@app/platform/brand";
import type { Brand } from "@app/platform/port";
import { runCapture } from "@app/platform/process-runs";
import type { RunResult } from "@app/platform/process-runs";
import type { RepoState as RepoStateName } from "@app/shared/ipc/projects";
import type { Logger } from "@app/shared/log";
import { withLines } from "./add-lines.ts";
import { probeFolder } from "./probe-folder.ts";
import type { GitPlatform } from "./run-git.ts";
import { swallow } from "../../log/describe-error.ts";
import { serialized } from "../files/serialized.ts";

export type RepoFailure = "git_missing" | "no_repo" | "probe_failed" | "init_failed";

export type RepoState =
  | { readonly state: Exclude<RepoStateName, "failed"> }
  | { readonly state: "failed"; readonly reason: RepoFailure };

/** The git repository of project folders. It keeps no state of its own. */
export interface ProjectRepo {
  /** Gives a repository a committer where git knows none. */
  ensureIdentity(folder: string): Promise<void>;
  inspect(folder: string): Promise<RepoState>;
  /** Makes the folder a repository unless it lies in one. Never fails. */
  ensure(folder: string): Promise<RepoState>;
}

export interface ProjectRepoDeps {
  readonly platform: GitPlatform;
  readonly brand: Brand;
  readonly files: FileStore;
  readonly log: Logger;
}

const GIT_TIMEOUT_MS = 60_000;

/** Word and Excel keep one beside each open document. Git can't read it, and would save nothing. */
const OFFICE_MARKS = "~$*";

const failed = (reason: RepoFailure): RepoState => ({ state: "failed", reason });

export function createProjectRepo({ platform, brand, files, log }: ProjectRepoDeps): ProjectRepo {
  const appFolder = appFolderName(brand.productName);
  // None of these may begin with a slash: `exclude` strips that slash from the lines it finds, so
  // such an entry would never match and would be added again on each run.
  const ownFiles = [
    ".env",
    ".env.*",
    ".team/",
    `${appFolder}/`,
    ".project-lock.json",
    OFFICE_MARKS,
  ];

  /** Null when git is missing or the command did not succeed. */
  async function git(folder: string, args: readonly string[]): Promise<RunResult | null> {
    const exe = platform.resolveCli("git");
    if (exe === null) return null;
    const run = await runCapture(platform, { exe, args, cwd: folder }, GIT_TIMEOUT_MS);
    // A run that was ended counts as failed even with code 0, since its output may be cut short.
    return run.code === 0 && !run.timedOut ? run : null;
  }

  async function ensureIdentity(folder: string): Promise<void> {
    // Inside an outer repository `git config` would write to that repository's settings, so only a
    // folder that is itself the top goes on.
    if ((await probeFolder(platform, folder)) !== "own") return;
    const identity = { "user.name": brand.productName, "user.email": `app@${brand.appId}.invalid` };
    for (const [key, value] of Object.entries(identity)) {
      // Without a scope git looks at the user's global settings too, so a name set there is kept.
      // An unset key gives exit code 1, which arrives here as null; a blank value counts as unset
      // as well.
      const known = await git(folder, ["config", key]);
      if (known?.lines.some((line) => line.trim() !== "")) continue;
      // The null above may also mean that git is missing. That ends quietly, while a write that
      // fails below is an error.
      if (platform.resolveCli("git") === null) return;
      if (!(await git(folder, ["config", key, value]))) throw new Error(`git_config_failed:${key}`);
    }
  }

  async function inspect(folder: string): Promise<RepoState> {
    try {
      const found = await probeFolder(platform, folder);
      switch (found) {
        case "own":
          return { state: "own" };
        case "outer":
          return { state: "outer_repo" };
        case "none":
          return failed("no_repo");
        case "git_missing":
          return failed("git_missing");
        case "failed":
          return failed("probe_failed");
      }
    } catch (error) {
      swallow(log, "project.repo_error", error);
      return failed("probe_failed");
    }
  }

  async function makeRepository(folder: string): Promise<RepoState> {
    if (!(await git(folder, ["init", "-q"]))) return failed("init_failed");
    // The repository exists by now, so a committer that can't be set is logged and the answer
    // stays `created`.
    try {
      await ensureIdentity(folder);
    } catch (error) {
      swallow(log, "project.identity_failed", error);
    }
    return { state: "created" };
  }

  /** The list of ignored files that stays on this computer; null where git tells none. */
  async function excludeFile(folder: string): Promise<string | null> {
    // Git is asked for the place because `.git` need not be a folder: in a linked worktree it is a
    // file that points elsewhere.
    const place = ["rev-parse", "--path-format=absolute", "--git-path", "info/exclude"];
    const named = (await git(folder, place))?.lines[0]?.trim() ?? "";
    return named === "" ? null : resolve(folder, named);
  }

  async function exclude(file: string | null, lines: readonly string[]): Promise<void> {
    if (file === null) return;
    // Reading and writing form one task in this file's queue. Two calls side by side would
    // otherwise read the same old text, and the later write would drop the lines of the earlier
    // one.
    await serialized(file, async () => {
      const old = (await files.readText(file)) ?? "";
      // A line `/.team/` becomes `.team/` here, so it counts as known and is not added a second
      // time.
      const plain = (line: string) => line.trim().replace(/^\//, "");
      const known = new Set(old.split("\n").map(plain));
      const missing = lines.filter((line) => !known.has(line));
      if (missing.length === 0) return;
      await files.ensureDir(dirname(file));
      await files.writeText(file, withLines(old, missing));
    });
  }

  async function makeSure(folder: string): Promise<RepoState> {
    try {
      // Asked at once: every message to the AI waits for both.
      const [found, list] = await Promise.all([inspect(folder), excludeFile(folder)]);
      // For `outer_repo` the list belongs to the outer repository, so it is left untouched.
      if (found.state === "own") await exclude(list, ownFiles);
      // Only a clear `no_repo` leads on to `git init`; a missing git or a failed probe is handed
      // back as it is.
      if (found.state !== "failed" || found.reason !== "no_repo") return found;
      // The list was asked for before this repository existed, so its path is asked for again
      // afterwards.
      const made = await makeRepository(folder);
      // A history that the user already keeps decides for itself about installed packages.
      if (made.state === "created")
        await exclude(await excludeFile(folder), [...ownFiles, "node_modules/"]);
      return made;
    } catch (error) {
      swallow(log, "project.repo_error", error);
      return failed("probe_failed");
    }
  }

  return {
    ensureIdentity,
    inspect,
    async ensure(folder) {
      // The cleanup runs whatever this answer is, and a failure there is logged without changing
      // it.
      const answer = await makeSure(folder);
      try {
        await cleanupLegacyMemory({ root: folder, appFolder }, { files, log, serialized });
      } catch (error) {
        swallow(log, "memory.cleanup_failed", error);
      }
      log.info("project.repo_ensured", { ...answer });
      return answer;
    },
  };
}
