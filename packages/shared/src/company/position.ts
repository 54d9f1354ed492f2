/** The answers of the position's first question, in the order in which every screen offers them. */
export const POSITION_Q1 = ["none", "untested", "tried", "paid", "recurring"] as const;
export type PositionQ1 = (typeof POSITION_Q1)[number];

/** The ways through the position's questions; each has a text that explains its stage. */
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
