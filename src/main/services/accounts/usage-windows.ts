import { listOf, parseRecord, recordOf } from "@app/core/parsers/run-parser";
import type { UsageWindowView } from "@app/shared/ipc/accounts";
import type { StoredWindow } from "@app/shared/persisted/files/quota-state";

/** The two rolling limits of an AI account, as far as its tool has told them. */
export interface UsageWindows {
  readonly fiveHour?: StoredWindow;
  readonly weekly?: StoredWindow;
}

const FIVE_HOUR_MINUTES = 300;
const WEEK_MINUTES = 10_080;

const windowsOf = (windows: UsageWindows): UsageWindows | null =>
  windows.fiveHour || windows.weekly ? windows : null;

const isPercent = (value: unknown): value is number => Number.isFinite(value);

/** What the page shows of a window; null when there is nothing to show. */
export function windowView(
  stored: StoredWindow | undefined,
  nowMs: number,
): UsageWindowView | null {
  if (!stored) return null;
  const { usedPct, resetsAt, other } = stored;
  if (resetsAt !== undefined && Date.parse(resetsAt) <= nowMs) return { renewed: true };
  const view: UsageWindowView = {
    ...(usedPct !== undefined && {
      leftPct: Math.min(100, Math.max(0, Math.round(100 - usedPct))),
    }),
    ...(resetsAt !== undefined && { resetsAt }),
    ...(other && { other }),
  };
  return Object.keys(view).length > 0 ? view : null;
}

/** Codex's own record of its limits. Its windows are known by their length, never by their place. */
export function codexWindows(limits: unknown): UsageWindows | null {
  const { primary, secondary } = recordOf(limits);
  let fiveHour: StoredWindow | undefined;
  let weekly: StoredWindow | undefined;
  let other: StoredWindow | undefined;
  for (const member of [primary, secondary].map(recordOf)) {
    const window = codexWindow(member);
    if (!window) continue;
    if (member.window_minutes === FIVE_HOUR_MINUTES) fiveHour = window;
    else if (member.window_minutes === WEEK_MINUTES) weekly = window;
    else other ??= { ...window, other: true };
  }
  weekly ??= other;
  return windowsOf({ ...(fiveHour && { fiveHour }), ...(weekly && { weekly }) });
}

function codexWindow(member: Readonly<Record<string, unknown>>): StoredWindow | null {
  const { used_percent: used, window_minutes: minutes, resets_at: seconds } = member;
  if (typeof minutes !== "number") return null;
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

const AGY_WINDOWS = { "5h": "fiveHour", weekly: "weekly" } as const;

/** Antigravity tells a limit for each group of models; the one that is nearest to its end counts. */
export function agyWindows(stdout: string): UsageWindows | null {
  const { command } = parseRecord(stdout) ?? {};
  const { groups } = recordOf(recordOf(command).data);
  const buckets = listOf(groups).flatMap((group) => listOf(recordOf(group).buckets).map(recordOf));
  const tightest = (name: keyof typeof AGY_WINDOWS): StoredWindow | undefined => {
    let found: { readonly left: number; readonly reset: unknown } | undefined;
    for (const { window, remaining_fraction: left, reset_time: reset } of buckets) {
      if (window !== name || !isPercent(left) || left < 0 || left > 1) continue;
      if (!found || left < found.left) found = { left, reset };
    }
    if (!found) return undefined;
    const { left, reset } = found;
    const isTime = typeof reset === "string" && !Number.isNaN(Date.parse(reset));
    return {
      usedPct: Math.round((1 - left) * 1_000) / 10,
      ...(isTime && { resetsAt: new Date(reset).toISOString() }),
    };
  };
  const fiveHour = tightest("5h");
  const weekly = tightest("weekly");
  return windowsOf({ ...(fiveHour && { fiveHour }), ...(weekly && { weekly }) });
}
