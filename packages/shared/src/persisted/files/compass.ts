/*
 * Describes the compass file in its two versions and the step from the first to the second. The
 * schemas check form and ranges; the functions after them check what ties members together or
 * needs a calendar, and answer the path of the first fault or null. `compassRules` runs
 * `placeRules` first, which goes through the position and then the countdown, so that order
 * decides which fault is told.
 */
import { z } from "zod";
import { COMPASS_COUNT_MAX, COMPASS_MONEY_MAX } from "../../company/countdown.ts";
import { cleanLabel, hasControlCharacter } from "../../company/one-line-text.ts";
import { POSITION_Q1, positionOf } from "../../company/position.ts";
import { isCalendarDay } from "../../calendar-day.ts";
import { COMPASS_KINDS, LOOP_TRIGGERS } from "../../ipc/company.ts";
import { isInstant, units, yes } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PathSegments, PersistedRow } from "../row.ts";
import { upgradeStep } from "../upgrade-step.ts";

/**
 * Form only: "2026-02-31" matches, and the rules below refuse it with `isCalendarDay`.
 */
const day = z.string().regex(/^\d{4}-\d{2}-\d{2}$/);

/**
 * `stage` is kept beside the answers it follows from, so `positionRules` has to compare the two.
 */
const position = z.object({
  answers: z.object({ q1: z.enum(POSITION_Q1), q2: z.boolean(), q3: z.boolean().optional() }),
  stage: z.int().min(0).max(8),
  at: z.string().regex(/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}\.\d{3}Z$/),
});
export type CompassPosition = Stored<typeof position>;

const label = z.string().min(1);
const shown = { enabled: z.boolean(), confirmedAt: day };
const figure = (min: number, max: number) => z.int().min(min).max(max);
/**
 * A goal starts at 1 and the current figure at 0. Nothing holds `current` below `goal`, so a goal
 * that was passed still reads.
 */
const gap = (max: number) => ({ goal: figure(1, max), current: figure(0, max), ...shown });
/**
 * Both custom countdowns have this `kind`, which is why the inner union tells them apart by `unit`
 * and can give each its own ceiling.
 */
const own = { kind: z.literal("custom"), label };

/** As it was accepted, with its limits. The page's guard of it takes any number, for the company service to judge. */
const countdown = z.discriminatedUnion("kind", [
  z.object({
    kind: z.literal("moneyDays"),
    money: figure(0, COMPASS_MONEY_MAX),
    spend: figure(1, COMPASS_MONEY_MAX),
    ...shown,
  }),
  z.object({
    kind: z.literal("deadline"),
    date: z.string().regex(/^2\d{3}-\d{2}-\d{2}$/),
    label,
    ...shown,
  }),
  z.object({ kind: z.literal("revenueGap"), ...gap(COMPASS_MONEY_MAX) }),
  z.object({ kind: z.literal("customersGap"), ...gap(COMPASS_COUNT_MAX) }),
  z.discriminatedUnion("unit", [
    z.object({ ...own, unit: z.literal("money"), ...gap(COMPASS_MONEY_MAX) }),
    z.object({ ...own, unit: z.literal("count"), ...gap(COMPASS_COUNT_MAX) }),
  ]),
]);
export type Countdown = Stored<typeof countdown>;

/**
 * Shared by both versions, so a change here also changes what an older file may hold.
 */
const placed = { position: position.optional(), countdown: countdown.optional() };
const mark = units(1, 40).optional();

/**
 * Version 2 adds only members that may be missing, so the step up needs to change nothing but `v`.
 */
const P25_V1 = z.object({ v: z.literal(1), ...placed });
const P25_V2 = z.object({
  v: z.literal(2),
  ...placed,
  kind: z.enum(COMPASS_KINDS).optional(),
  cycle: z.object({ n: z.int().min(2).max(9_999), startedAt: day }).optional(),
  reviewOff: yes.optional(),
  loopsDismissed: z.object({ pivot2: mark, pivot8: mark, fix3: mark, cycle: mark }).optional(),
});
export type CompassFile = Stored<typeof P25_V2>;

/**
 * Works the place out again from the answers and compares it with the stored one.
 */
function positionRules({ answers, stage, at }: CompassPosition): PathSegments | null {
  const place = positionOf(answers);
  // Without a place the answers are incomplete: with "paid" and `q2: true`, a missing `q3` is
  // refused under `q3`.
  if (!place) return ["answers", "q3"];
  // The answers of the example below lead to stage 5, so a stored 6 is refused here.
  if (place.stage !== stage) return ["stage"];
  return isInstant(at) ? null : ["at"];
}

function countdownRules(shownCountdown: Countdown): PathSegments | null {
  // The second argument is the lowest year: a day in 1999 passes, "2100-02-29" does not, since
  // 2100 is no leap year.
  const isDay = (text: string) => isCalendarDay(text, 100);
  // Only some kinds have a date or a label, so each is looked for before it is read.
  if ("date" in shownCountdown && !isDay(shownCountdown.date)) return ["date"];
  // The cleaned label only decides; the file's own text is kept, outer spaces included.
  if ("label" in shownCountdown && cleanLabel(shownCountdown.label) === null) return ["label"];
  return isDay(shownCountdown.confirmedAt) ? null : ["confirmedAt"];
}

/**
 * Takes just the two members that both versions have, so it serves version 1 directly and version
 * 2 through `compassRules`.
 */
function placeRules(file: Pick<CompassFile, "position" | "countdown">): PathSegments | null {
  const misplaced = file.position && positionRules(file.position);
  if (misplaced) return ["position", ...misplaced];
  const wrong = file.countdown && countdownRules(file.countdown);
  return wrong ? ["countdown", ...wrong] : null;
}

function compassRules(file: CompassFile): PathSegments | null {
  const misplaced = placeRules(file);
  if (misplaced) return misplaced;
  // Narrower than the other days: the year must lie from 2000 to 2999.
  if (file.cycle && !isCalendarDay(file.cycle.startedAt, 2_000, 2_999))
    return ["cycle", "startedAt"];
  // A missing mark counts as an empty text, which has no character to refuse. The trigger's name
  // is what is found, and it becomes the end of the path.
  const dismissed = LOOP_TRIGGERS.find((trigger) =>
    hasControlCharacter(file.loopsDismissed?.[trigger] ?? ""),
  );
  return dismissed ? ["loopsDismissed", dismissed] : null;
}

/**
 * Must keep to the rules above, as both versions use it: the stage has to follow from the answers.
 */
const example = {
  position: {
    answers: { q1: "paid", q2: true, q3: false },
    stage: 5,
    at: "2026-03-02T08:15:00.000Z",
  },
  countdown: {
    kind: "custom",
    label: "Khách quay lại",
    unit: "count",
    goal: 100,
    current: 37,
    enabled: true,
    confirmedAt: "2026-03-02",
  },
} as const;

export const COMPASS = {
  id: "P25",
  file: "compass.json",
  root: "appData",
  path: "company/compass.json",
  kind: "user",
  shape: "json",
  versions: [
    { v: 1, field: "v", schema: P25_V1, refine: placeRules, examples: [{ v: 1, ...example }] },
    {
      v: 2,
      field: "v",
      schema: P25_V2,
      up: upgradeStep({ v: 1 }, (file) => ({ ...file, v: 2 })),
      refine: compassRules,
      examples: [
        { v: 2 },
        {
          v: 2,
          ...example,
          kind: "goods",
          cycle: { n: 2, startedAt: "2026-03-01" },
          reviewOff: true,
          loopsDismissed: { pivot2: "2026-03-01" },
        },
      ],
    },
  ],
  writer: "src/main/services/company",
  visible: "banner",
  since: "v0.7.0",
} as const satisfies PersistedRow;
