import { literal, num, object, oneOf, str, tagged } from "../ipc/guard-kit.ts";
import type { Guarded } from "../ipc/guard-kit.ts";

/** The largest money figure, in VND; thirty times as much is still exact in a double. */
export const COMPASS_MONEY_MAX = 100_000_000_000_000;
/** The largest count of a countdown. */
export const COMPASS_COUNT_MAX = 1_000_000_000;
/** The outer bound of a countdown's texts at the page boundary, in UTF-16 units. */
export const COMPASS_GUARD_STR_MAX = 200;

export const COUNTDOWN_KINDS = [
  "moneyDays",
  "deadline",
  "revenueGap",
  "customersGap",
  "custom",
] as const;
export type CountdownKind = (typeof COUNTDOWN_KINDS)[number];

/** The unit of a countdown that the user named. */
export const COUNTDOWN_UNITS = ["money", "count"] as const;
export type CountdownUnit = (typeof COUNTDOWN_UNITS)[number];

export const compassText = str(0, COMPASS_GUARD_STR_MAX);

/** The figures that each kind of countdown has; their limits are the company service's. */
export const COUNTDOWN_FIGURES = {
  moneyDays: { kind: literal("moneyDays"), money: num, spend: num },
  deadline: { kind: literal("deadline"), date: compassText, label: compassText },
  revenueGap: { kind: literal("revenueGap"), goal: num, current: num },
  customersGap: { kind: literal("customersGap"), goal: num, current: num },
  custom: {
    kind: literal("custom"),
    label: compassText,
    unit: oneOf(COUNTDOWN_UNITS),
    goal: num,
    current: num,
  },
};

export const COUNTDOWN_GUARDS = {
  moneyDays: object(COUNTDOWN_FIGURES.moneyDays),
  deadline: object(COUNTDOWN_FIGURES.deadline),
  revenueGap: object(COUNTDOWN_FIGURES.revenueGap),
  customersGap: object(COUNTDOWN_FIGURES.customersGap),
  custom: object(COUNTDOWN_FIGURES.custom),
};

export const isCountdownInput = tagged("kind", COUNTDOWN_GUARDS);
export type CountdownInput = Guarded<typeof isCountdownInput>;
