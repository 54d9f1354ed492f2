/*
 * Decides for each setup item whether this computer is ready, and turns the finding into the row
 * the setup page gets. `one` asks `look`, which picks the check for the item, then adds the facts
 * that belong to the item and a text key for anything not "ok". A check that throws becomes an
 * "error" row, so `all` can run every item at once without one failure losing the rest. No result
 * is kept here between calls.
 */
import { statfs } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import type { PlatformPort } from "@app/platform/port";
import { SETUP_ITEMS } from "@app/shared/ipc/setup";
import type { SetupCheck, SetupItem } from "@app/shared/ipc/setup";
import { isMissing } from "../../log/error-code.ts";
import { errorName } from "../../log/error-name.ts";
import { loginCheck } from "./login-check.ts";
import type { LoginCheckDeps } from "./login-check.ts";
import { pythonCheck, toolVersion, versionIn } from "./tool-checks.ts";
import type { CheckResult } from "./tool-checks.ts";

/** Without these nothing works. */
const BLOCKING: ReadonlySet<SetupItem> = new Set(["windows", "disk", "git", "node"]);

const FREE_BYTES_MIN = 2 * 1024 ** 3;
const OLDEST_NODE = 24;
/**
 * Compared only when the major version is 10. Windows 11 also reports major 10, with builds from
 * 22000 up, so it passes this limit as well.
 */
const OLDEST_WINDOWS_10_BUILD = 17_763;

export interface ChecksDeps extends LoginCheckDeps {
  readonly platform: Pick<PlatformPort, "os" | "resolveCli" | "pythonCandidates" | "spawn">;
  readonly system: {
    readonly windowsVersion: () => string;
    readonly userProfileDir: () => string;
  };
  /** Where new projects are made. */
  readonly workspaceDir: () => Promise<string>;
  /**
   * Left out, the space is measured on the real disk by `freeSpace`.
   */
  readonly freeBytes?: (folder: string) => Promise<number>;
}

export interface Checks {
  /**
   * In the order of `SETUP_ITEMS`, whichever check ends first, and without asking for fresh
   * logins.
   */
  all(): Promise<readonly SetupCheck[]>;
  /** `fresh` asks the tools about their logins anew. */
  one(item: SetupItem, fresh?: boolean): Promise<SetupCheck>;
}

/** The items whose texts are shared. */
const groupOf = (item: SetupItem): string => /^(?:cli|login)(?=_)/.exec(item)?.[0] ?? item;

/**
 * Items of one kind share their texts: "cli_codex" with "missing" gives "setup.fix.cli.missing",
 * while "git" keeps its own name.
 */
export const fixKeyOf = (item: SetupItem, state: string): string =>
  `setup.fix.${groupOf(item)}.${state}`;

export function createChecks(deps: ChecksDeps): Checks {
  const { platform, system, log } = deps;
  const { freeBytes = freeSpace } = deps;
  const home = (): string => system.userProfileDir();

  // May throw; `one` relies on that to report an error. `fresh` matters to the login items alone.
  async function look(item: SetupItem, fresh: boolean): Promise<CheckResult> {
    switch (item) {
      case "windows":
        return windowsCheck(system.windowsVersion(), platform.os);
      case "user_folder":
        // Printable ASCII without the space, so "C:\Users\an" passes and "C:\Users\an nguyen" does
        // not.
        return /^[\x21-\x7e]*$/.test(home())
          ? { state: "ok" }
          : { state: "error", fixKey: "setup.fix.user_folder.warn" };
      case "disk":
        return (await freeBytes(await deps.workspaceDir())) >= FREE_BYTES_MIN
          ? { state: "ok" }
          : { state: "error", fixKey: "setup.fix.disk.low" };
      case "git":
        return toolVersion(platform, "git", home());
      case "node":
        return nodeCheck(await toolVersion(platform, "node", home()));
      case "python":
        return pythonCheck(platform, home(), log);
      case "cli_claude":
        return toolVersion(platform, "claude", home());
      case "cli_codex":
        return toolVersion(platform, "codex", home());
      case "cli_antigravity":
        return toolVersion(platform, "agy", home());
      case "login_claude":
        return loginCheck(deps, "claude", fresh);
      case "login_codex":
        return loginCheck(deps, "codex", fresh);
      case "login_antigravity":
        return loginCheck(deps, "antigravity", fresh);
    }
  }

  async function one(item: SetupItem, fresh = false): Promise<SetupCheck> {
    let found: CheckResult;
    try {
      found = await look(item, fresh);
    } catch (error) {
      log.warn("setup_check_failed", { item, name: errorName(error) });
      found = { state: "error" };
    }
    // The order of the spreads matters: `found` comes last, so a key chosen by the check itself,
    // such as "setup.fix.disk.low", replaces the one made from the state.
    return {
      item,
      blocking: BLOCKING.has(item),
      ...(item === "python" && { optional: true }),
      ...(found.state !== "ok" && { fixKey: fixKeyOf(item, found.state) }),
      ...found,
    };
  }

  return { one, all: () => Promise.all(SETUP_ITEMS.map((item) => one(item))) };
}

function windowsCheck(text: string, os: PlatformPort["os"]): CheckResult {
  if (os !== "win") return { state: "ok", ...versionIn(text) }; // made for Windows, at home elsewhere too
  // The first slot skips the whole match, which is no number. Without a match the list is empty
  // and both values stay undefined, which is reported as an error below.
  const [, major, , build] = /^(\d+)\.(\d+)\.(\d+)/.exec(text)?.map(Number) ?? [];
  if (major === undefined || build === undefined) return { state: "error" };
  const isNew = major > 10 || (major === 10 && build >= OLDEST_WINDOWS_10_BUILD);
  return { state: isNew ? "ok" : "outdated", ...versionIn(text) };
}

function nodeCheck(found: CheckResult): CheckResult {
  if (found.state !== "ok") return found;
  // `parseInt` stops at the first dot, so "22.11.0" counts as 22 and is outdated. A tool that ran
  // but gave no version counts as 0.
  const isNew = Number.parseInt(found.version ?? "0", 10) >= OLDEST_NODE;
  return isNew ? found : { ...found, state: "outdated" };
}

/** The free bytes where the folder lies, or will lie once it is made. */
async function freeSpace(folder: string): Promise<number> {
  // Made absolute so that climbing ends at the root, which is its own parent.
  const place = resolve(folder);
  try {
    const { bavail, bsize } = await statfs(place);
    return bavail * bsize;
  } catch (error) {
    // Only a missing folder sends the search one level up; any other error, or a missing root,
    // goes to the caller.
    if (!isMissing(error) || dirname(place) === place) throw error;
    return freeSpace(dirname(place));
  }
}
