/*
 * Looks for a Python 3 of at least minor version `OLDEST_MINOR` by running the candidates one
 * after another and stopping at the first that fits. If none does, the newest older version seen
 * is reported as outdated. A candidate that fails, times out or prints something else is passed
 * over.
 */
import type { PlatformPort } from "@app/platform/port";
import { runCapture } from "@app/platform/process-runs";
import type { EventLog } from "@app/shared/log";
import { errorName } from "../../log/error-name.ts";
import type { CheckResult } from "./check-result.ts";
import { firstLine } from "./tool-version.ts";

const OLDEST_MINOR = 10;

/** Asks every Python of this computer for its version, until one is new enough. */
export async function pythonCheck(
  platform: Pick<PlatformPort, "pythonCandidates" | "spawn">,
  cwd: string,
  timeoutMs: number,
  log: EventLog,
): Promise<CheckResult> {
  const candidates = platform.pythonCandidates();
  let newest: { readonly minor: number; readonly version: string } | null = null;
  for (const { exe, args } of candidates) {
    try {
      const request = { exe, args: [...args, "--version"], cwd };
      const run = await runCapture(platform, request, timeoutMs);
      if (run.code !== 0 || run.timedOut) continue;
      // Some older Pythons print their version to stderr, so that is read when stdout gives no
      // line.
      const line = firstLine(run.lines) || firstLine(run.stderr.split("\n"));
      const [, minorText, patch] = /^Python 3\.(\d+)(?:\.(\d+))?/.exec(line) ?? [];
      if (minorText === undefined) continue;
      // Compared as a number, since as text "9" would rank above "10". "Python 3.9.18" gives minor
      // 9 and version "3.9.18", which is too old.
      const minor = Number(minorText);
      const version = `3.${minorText}${patch === undefined ? "" : `.${patch}`}`;
      if (minor >= OLDEST_MINOR) return { state: "ok", version };
      if (!newest || minor > newest.minor) newest = { minor, version };
    } catch (error) {
      log.warn("setup_python_probe_failed", { name: errorName(error) });
    }
  }
  if (newest) return { state: "outdated", version: newest.version };
  // Candidates that gave no usable answer mean "error"; only an empty list means "missing".
  return { state: candidates.length > 0 ? "error" : "missing" };
}
