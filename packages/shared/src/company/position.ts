import { bool, object, oneOf } from "../ipc/guard-kit.ts";
import type { Guarded } from "../ipc/guard-kit.ts";

/** The answers of the position's first question, in the order in which every screen offers them. */
export const POSITION_Q1 = ["none", "untested", "tried", "paid", "recurring"] as const;
export type PositionQ1 = (typeof POSITION_Q1)[number];

/** The ways through the questions; each has a text that explains its stage. */
export const POSITION_REASONS = [
  "none.no",
  "none.yes",
  "untested.no",
  "untested.yes.no",
  "untested.yes.yes",
  "tried.no",
  "tried.yes.no",
  "tried.yes.yes",
  "paid.no",
  "paid.yes.no",
  "paid.yes.yes",
  "recurring.no",
  "recurring.yes.no",
  "recurring.yes.yes",
] as const;
export type PositionReason = (typeof POSITION_REASONS)[number];

/** The second question after each first answer, and the third after a yes to the second. */
export const POSITION_BRANCHES = {
  none: { q2: "basics" },
  untested: { q2: "basics", q3: "plan" },
  tried: { q2: "basics", q3: "plan" },
  paid: { q2: "wage", q3: "used" },
  recurring: { q2: "channel", q3: "rhythm" },
} as const satisfies Record<PositionQ1, { readonly q2: string; readonly q3?: string }>;

const LEAVES: Readonly<Record<PositionReason, number>> = {
  "none.no": 0,
  "none.yes": 1,
  "untested.no": 0,
  "untested.yes.no": 2,
  "untested.yes.yes": 3,
  "tried.no": 0,
  "tried.yes.no": 2,
  "tried.yes.yes": 3,
  "paid.no": 4,
  "paid.yes.no": 5,
  "paid.yes.yes": 6,
  "recurring.no": 6,
  "recurring.yes.no": 7,
  "recurring.yes.yes": 8,
};

export const isPositionAnswers = object({ q1: oneOf(POSITION_Q1), q2: bool }, { q3: bool });
export type PositionAnswers = Guarded<typeof isPositionAnswers>;

export interface Position {
  readonly stage: number;
  readonly reason: PositionReason;
}

/** The stage of a business; null when a question is unanswered, or one answered that isn't asked. */
export function positionOf(answers: unknown): Position | null {
  if (!isPositionAnswers(answers)) return null;
  const asked = [answers.q2, answers.q3].filter((answer) => answer !== undefined);
  const path = [answers.q1, ...asked.map((yes) => (yes ? "yes" : "no"))].join(".");
  const reason = POSITION_REASONS.find((known) => known === path);
  return reason === undefined ? null : { stage: LEAVES[reason], reason };
}
