import { parseRecord } from "@app/shared/foreign-json";
import type { StoredWindow } from "@app/shared/persisted/files/quota-state";
import type { UsageWindows } from "./usage-windows.ts";

const RESETS =
  String.raw`resets ([A-Z][a-z]{2}) (\d{1,2}), (\d{1,2})(?::(\d{2}))?(am|pm) ` +
  String.raw`\(([A-Za-z_]+(?:/[A-Za-z_+-]+)*)\)$`;
const SESSION = new RegExp(String.raw`^Current session: (\d{1,3})% used · ${RESETS}`, "m");
const WEEK = new RegExp(String.raw`^Current week \(all models\): (\d{1,3})% used · ${RESETS}`, "m");

const MONTHS = "jan feb mar apr may jun jul aug sep oct nov dec".split(" ");

/** What the usage command told: the windows, or that merely asking has cost a turn or money. */
export interface ClaudeUsage {
  readonly costly?: true;
  readonly windows?: UsageWindows;
}

/** Reads the stream of a run that only asked for the usage. */
export function readClaudeUsageOutput(stdout: string, nowMs: number): ClaudeUsage {
  for (const line of stdout.split("\n")) {
    if (!line.includes('"result"')) continue;
    const record = parseRecord(line);
    if (record?.type !== "result") continue;
    if (Number(record.num_turns) > 0 || Number(record.total_cost_usd) > 0) return { costly: true };
    const windows =
      typeof record.result === "string" ? claudeUsageWindows(record.result, nowMs) : null;
    return windows ? { windows } : {};
  }
  return {};
}

/** Both windows or none: half a report means that the tool now words it differently. */
export function claudeUsageWindows(text: string, nowMs: number): UsageWindows | null {
  const fiveHour = lineWindow(SESSION.exec(text), nowMs);
  const weekly = lineWindow(WEEK.exec(text), nowMs);
  return fiveHour && weekly ? { fiveHour, weekly } : null;
}

function lineWindow(match: RegExpExecArray | null, nowMs: number): StoredWindow | null {
  if (!match) return null;
  const usedPct = Number(match[1]);
  const resetsAt = resetInstant(match.slice(2), nowMs);
  return usedPct <= 100 && resetsAt !== null ? { usedPct, resetsAt } : null;
}

/** Month, day, hour, minutes, "am" or "pm" and the zone: the tool leaves the year to its reader. */
export function resetInstant(
  [monthName = "", dayText, hourText, minuteText = "0", half, zone = ""]: readonly (
    | string
    | undefined
  )[],
  nowMs: number,
): string | null {
  const month = MONTHS.indexOf(monthName.toLowerCase());
  const [day, hour, minute] = [Number(dayText), Number(hourText), Number(minuteText)];
  if (month < 0 || day < 1 || hour < 1 || hour > 12 || minute > 59) return null;
  const hours = (hour % 12) + (half === "pm" ? 12 : 0);
  const thisYear = new Date(nowMs).getUTCFullYear();
  try {
    const instants = [thisYear - 1, thisYear, thisYear + 1]
      .map((year) => Date.UTC(year, month, day, hours, minute))
      .filter((wall) => new Date(wall).getUTCDate() === day)
      .map((wall) => wall - zoneOffsetMs(zone, wall - zoneOffsetMs(zone, wall)));
    // Around New Year the time may lie on either side of it; it is never far from now.
    const distance = (instant: number) => Math.abs(instant - nowMs);
    const [nearest] = instants.toSorted((a, b) => distance(a) - distance(b));
    return nearest === undefined ? null : new Date(nearest).toISOString();
  } catch {
    return null; // a zone that this system does not know
  }
}

/** How far the clocks of a zone are ahead of UTC at an instant. */
export function zoneOffsetMs(zone: string, utcMs: number): number {
  const parts = new Intl.DateTimeFormat("en-US", {
    timeZone: zone,
    hourCycle: "h23",
    year: "numeric",
    month: "numeric",
    day: "numeric",
    hour: "numeric",
    minute: "numeric",
    second: "numeric",
  }).formatToParts(utcMs);
  const part = (type: Intl.DateTimeFormatPartTypes) =>
    Number(parts.find((each) => each.type === type)?.value);
  const wall = Date.UTC(
    part("year"),
    part("month") - 1,
    part("day"),
    part("hour"),
    part("minute"),
    part("second"),
  );
  return wall - Math.floor(utcMs / 1_000) * 1_000;
}
