import { listOf, parseRecord, recordOf } from "@app/shared/foreign-json";
import type { UsageWindowView } from "@app/shared/ipc/accounts";
import type { StoredWindow } from "@app/shared/persisted/files/quota-state";

/** The two rolling limits of an AI account, as far as its tool has told them. */
export interface UsageWindows {
  readonly fiveHour?: StoredWindow;
  readonly weekly?: StoredWindow;
}

/** Null when neither is known. */
export const windowsOf = (windows: UsageWindows): UsageWindows | null =>
  windows.fiveHour || windows.weekly ? windows : null;

export const isPercent = (value: unknown): value is number => Number.isFinite(value);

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
