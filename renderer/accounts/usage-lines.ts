/*
 * Turns an account's usage figures into translated lines, each with a bar percentage and a warning
 * flag. usageLines is the way in: it builds the five-hour line, then the weekly one, leaves out a
 * window with nothing to tell, and adds a note once the figures are old. Line texts, bars and the
 * quotaTip figure all go through usageSense and usageFigure, so a provider is counted the same way
 * in each place.
 */
import type { UsageView, UsageWindowView } from "@app/shared/ipc/accounts";
import type { ProviderId } from "@app/shared/runs/run-events";
import type { TextVars, Translator } from "../foundation/translator.ts";
import { formatDateTime } from "../kit/date-time.ts";

export interface LocalText {
  readonly t: Translator;
  readonly locale: string;
}

export interface UsageLine {
  readonly window: "fiveHour" | "weekly";
  readonly text: string;
  readonly leftPct?: number;
  /** How much of the bar is filled: what is used or what is left, as the AI's maker counts. */
  readonly barPct?: number;
  readonly warn: boolean;
}

export interface UsageText {
  readonly lines: readonly UsageLine[];
  /** In place of lines. */
  readonly none?: string;
  /** When the figures were read, once they are old. */
  readonly asOf?: string;
}

export const USAGE_AS_OF_MS = 6 * 3_600_000;
const LOW_PCT = 20;

type UsageSense = "used" | "left";

/** Claude tells what is used, the others what is left; people compare with what they see there. */
const usageSense = (provider: ProviderId): UsageSense => (provider === "claude" ? "used" : "left");

/**
 * With 30 left the used figure is 70. The clamp keeps it within 0 to 100 when leftPct is out of
 * range: -5 gives 100 and 120 gives 0. A "left" figure passes through as it came.
 */
const usageFigure = (sense: UsageSense, leftPct: number): number =>
  sense === "left" ? leftPct : Math.min(100, Math.max(0, 100 - leftPct));

/** What a provider's sign says of its five hours. */
export function quotaTip(
  provider: ProviderId,
  leftPct: number,
): { readonly key: string; readonly vars: TextVars } {
  const sense = usageSense(provider);
  // The sense doubles as the variable's name, so 30 left gives { used: 70 } for claude and { left:
  // 30 } for the others; the translated texts must use those names.
  return {
    key: sense === "used" ? "ui.rail.ai.logoQuotaUsed" : "ui.rail.ai.logoQuota",
    vars: { [sense]: usageFigure(sense, leftPct) },
  };
}

function formatPart(iso: string, locale: string, options: Intl.DateTimeFormatOptions) {
  // Intl's format throws on NaN, so an unreadable date becomes undefined here and each caller
  // picks its fallback: the raw string for the time, nothing for the weekday.
  const time = Date.parse(iso);
  return Number.isNaN(time) ? undefined : new Intl.DateTimeFormat(locale, options).format(time);
}

export const formatHourMinute = (iso: string, locale: string): string =>
  formatPart(iso, locale, { hour: "2-digit", minute: "2-digit" }) ?? iso;

const formatWeekday = (iso: string, locale: string): string =>
  formatPart(iso, locale, { weekday: "short" }) ?? "";

function usageLine(
  name: UsageLine["window"],
  usage: UsageWindowView,
  provider: ProviderId,
  { t, locale }: LocalText,
): UsageLine | undefined {
  const window = t(`ui.accounts.usage.window.${name}`);
  // A renewed window returns before its figures are looked at, so it has no bar and does not warn.
  if (usage.renewed)
    return { window: name, text: t("ui.accounts.usage.renewed", { window }), warn: false };

  const { leftPct, resetsAt, other } = usage;
  const time = resetsAt === undefined ? "" : formatHourMinute(resetsAt, locale);
  const day = resetsAt === undefined ? "" : formatWeekday(resetsAt, locale);
  // The trim removes the stray space when the weekday is empty. Without a reset time the result is
  // "", which the checks below take as no time known.
  const when = name === "weekly" ? `${day} ${time}`.trim() : time;
  if (leftPct === undefined) {
    if (!when) return undefined;
    const text = t("ui.accounts.usage.resetOnly", { window, when });
    return { window: name, text, warn: false };
  }

  const sense = usageSense(provider);
  const figure = usageFigure(sense, leftPct);
  // A missing reset time wins over the other two forms. A weekly window without one ends up at
  // used.only for claude and at leftOnly for the rest.
  const form = !when ? "only" : other ? "other" : name;
  const key =
    sense === "used"
      ? `ui.accounts.usage.used.${form}`
      : `ui.accounts.usage.${form === "only" ? "leftOnly" : form}`;
  // The warning looks at what is left, whichever way the bar counts: 19 left warns, with claude's
  // bar at 81, while exactly 20 does not.
  return {
    window: name,
    text: t(key, { window, when, day, time, [sense]: figure }),
    leftPct,
    barPct: figure,
    warn: leftPct < LOW_PCT,
  };
}

export function usageLines(
  usage: UsageView | undefined,
  text: LocalText,
  provider: ProviderId,
  nowMs = Date.now(),
): UsageText {
  const lines = (["fiveHour", "weekly"] as const).flatMap(
    (name) => (usage?.[name] && usageLine(name, usage[name], provider, text)) ?? [],
  );
  if (!usage || lines.length === 0) return { lines, none: text.t("ui.accounts.usage.none") };
  // Figures exactly six hours old still count as fresh.
  if (nowMs - Date.parse(usage.at) <= USAGE_AS_OF_MS) return { lines };
  const time = formatDateTime(usage.at, text.locale);
  return { lines, asOf: text.t("ui.accounts.usage.asOf", { time }) };
}
