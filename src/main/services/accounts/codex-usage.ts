/*
 * Turns Codex limits from two sources, the app server's answer and the newest entry in a thread's
 * log, into one set of windows. Both end in `codexWindows`, which sorts by length; the server's
 * answer has its fields renamed first so that it can take the same path. Log lines that do not
 * parse are skipped, while errors from finding or reading the log are not caught here.
 */
import { join } from "node:path";
import { findRollout, readTail } from "@app/adapters/codex-thread-log";
import { parseRecord, recordOf } from "@app/shared/foreign-json";
import type { EventLog } from "@app/shared/log";
import type { StoredWindow } from "@app/shared/persisted/files/quota-state";
import { swallow } from "../../log/describe-error.ts";
import { isPercent, windowsOf } from "./usage-windows.ts";
import type { UsageWindows } from "./usage-windows.ts";

const FIVE_HOUR_MINUTES = 300;
const WEEK_MINUTES = 10_080;

/** Codex's own record of its limits. Its windows are known by their length, never by their place. */
export function codexWindows(limits: unknown): UsageWindows | null {
  const { primary, secondary } = recordOf(limits);
  let fiveHour: StoredWindow | undefined;
  let weekly: StoredWindow | undefined;
  let other: StoredWindow | undefined;
  for (const member of [primary, secondary].map(recordOf)) {
    const window = codexWindow(member);
    if (!window) continue;
    // With a primary of 10080 minutes and a secondary of 300, the first becomes `weekly` and the
    // second `fiveHour`. If two have the same known length the later wins; of other lengths the
    // first is kept.
    if (member.window_minutes === FIVE_HOUR_MINUTES) fiveHour = window;
    else if (member.window_minutes === WEEK_MINUTES) weekly = window;
    else other ??= { ...window, other: true };
  }
  // A window of another length fills the weekly place only when no true weekly one came, and its
  // `other` flag tells them apart.
  weekly ??= other;
  return windowsOf({ ...(fiveHour && { fiveHour }), ...(weekly && { weekly }) });
}

function codexWindow(member: Readonly<Record<string, unknown>>): StoredWindow | null {
  const { used_percent: used, window_minutes: minutes, resets_at: seconds } = member;
  if (typeof minutes !== "number") return null;
  // The time comes in seconds, while `Date` takes milliseconds. A missing time becomes an invalid
  // date, which must be tested below because `toISOString` throws on it.
  const resets = new Date(typeof seconds === "number" ? seconds * 1_000 : Number.NaN);
  const window: StoredWindow = {
    ...(isPercent(used) && { usedPct: Math.min(100, Math.max(0, used)) }),
    ...(!Number.isNaN(resets.getTime()) && { resetsAt: resets.toISOString() }),
  };
  return Object.keys(window).length > 0 ? window : null;
}

/** The answer of Codex's app server, which names the same fields otherwise. */
export function codexRpcWindows(stdout: string): UsageWindows | null {
  for (const line of stdout.split("\n")) {
    const message = parseRecord(line);
    const limits = recordOf(message?.result).rateLimits;
    // Only the reply with id 2 counts; other lines of the output are passed over.
    if (message?.id !== 2 || typeof limits !== "object" || limits === null) continue;
    const { primary, secondary } = recordOf(limits);
    return codexWindows({ primary: renamed(primary), secondary: renamed(secondary) });
  }
  return null;
}

function renamed(member: unknown) {
  const { usedPercent, windowDurationMins, resetsAt } = recordOf(member);
  return { used_percent: usedPercent, window_minutes: windowDurationMins, resets_at: resetsAt };
}

/** What Codex last wrote down about its limits in the log of a thread. */
export async function lastRateLimits(file: string, log?: EventLog): Promise<object | null> {
  const lines = await readTail(file);
  // Read from the end, so the first usable entry is the one written last.
  for (const line of lines.toReversed()) {
    if (!line.includes('"rate_limits"')) continue;
    try {
      const record = recordOf(JSON.parse(line));
      const limits = recordOf(record.payload).rate_limits ?? record.rate_limits;
      if (typeof limits === "object" && limits !== null) return limits;
    } catch (error) {
      if (log) swallow(log, "quota_line_unparsed", error, "debug");
    }
  }
  return null;
}

/** The windows as they stood after a thread's last run; `codexHome` is the account's folder. */
export async function readCodexRolloutWindows(
  codexHome: string,
  threadId: string,
  log?: EventLog,
): Promise<UsageWindows | null> {
  const file = await findRollout(join(codexHome, "sessions"), threadId);
  return file === null ? null : codexWindows(await lastRateLimits(file, log));
}
