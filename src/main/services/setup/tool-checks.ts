/*
 * Finds out which version of a command-line tool or of Python is installed, by running it with
 * `--version`. Both checks answer with a state rather than an exception for a missing program or a
 * bad exit code. They differ when the run itself throws: `toolVersion` lets that out, while
 * `pythonCheck` logs it and tries the next candidate.
 */
import type { PlatformPort, ToolId } from "@app/platform/port";
import { runCapture } from "@app/platform/process-runs";
import type { SetupCheck } from "@app/shared/ipc/setup";
import type { EventLog } from "@app/shared/log";
import { errorName } from "../../log/error-name.ts";

const OLDEST_PYTHON_MINOR = 10;
/**
 * Holds for each candidate, not for the whole search.
 */
const PYTHON_TIMEOUT_MS = 10_000;

/** What one check found; the item's own facts come to it later. */
export type CheckResult = Pick<SetupCheck, "state" | "version" | "fixKey" | "action">;

/** The first line that says something. */
const firstLine = (lines: readonly string[]): string =>
  lines.find((line) => line.trim() !== "")?.trim() ?? "";

/** The first run of numbers joined by dots. */
export const versionIn = (text: string): { readonly version?: string } => {
  // "git version 2.43.0" gives "2.43.0"; a text without digits gives no version at all.
  const version = /\d+(?:\.\d+)*/.exec(text)?.[0].slice(0, 200);
  return version === undefined ? {} : { version };
};

export async function toolVersion(
  platform: Pick<PlatformPort, "resolveCli" | "spawn">,
  tool: ToolId,
  cwd: string,
): Promise<CheckResult> {
  const exe = platform.resolveCli(tool);
  if (exe === null) return { state: "missing" };
  const run = await runCapture(platform, { exe, args: ["--version"], cwd });
  if (run.code !== 0 || run.timedOut) return { state: "error" };
  return { state: "ok", ...versionIn(firstLine(run.lines)) };
}

/** Asks every Python of this computer for its version, until one is new enough. */
export async function pythonCheck(
  platform: Pick<PlatformPort, "pythonCandidates" | "spawn">,
  cwd: string,
  log: EventLog,
): Promise<CheckResult> {
  const candidates = platform.pythonCandidates();
  // The best of those that are too old, kept in case nothing better turns up.
  let newest: { readonly minor: number; readonly version: string } | null = null;
  for (const { exe, args } of candidates) {
    try {
      const request = { exe, args: [...args, "--version"], cwd };
      const run = await runCapture(platform, request, PYTHON_TIMEOUT_MS);
      if (run.code !== 0 || run.timedOut) continue;
      // Some old Pythons print their version to stderr, so that is read when the normal output is
      // blank.
      const line = firstLine(run.lines) || firstLine(run.stderr.split("\n"));
      // "Python 3.9.18" gives minor 9 and patch 18; "Python 2.7.18" does not match and is passed
      // over.
      const [, minorText, patch] = /^Python 3\.(\d+)(?:\.(\d+))?/.exec(line) ?? [];
      if (minorText === undefined) continue;
      // Compared as a number, since as text "9" would come after "10".
      const minor = Number(minorText);
      const version = `3.${minorText}${patch === undefined ? "" : `.${patch}`}`;
      if (minor >= OLDEST_PYTHON_MINOR) return { state: "ok", version };
      if (!newest || minor > newest.minor) newest = { minor, version };
    } catch (error) {
      log.warn("setup_python_probe_failed", { name: errorName(error) });
    }
  }
  // With 3.8.10 and 3.9.2 found, the answer is outdated with 3.9.2.
  if (newest) return { state: "outdated", version: newest.version };
  // Candidates that all failed to name a Python 3 mean an error; no candidates mean it is missing.
  return { state: candidates.length > 0 ? "error" : "missing" };
}
