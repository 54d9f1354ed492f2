/** What offers a way back through the stages. */
export const LOOP_TRIGGERS = ["pivot2", "pivot8", "fix3", "cycle"] as const;
export type LoopTrigger = (typeof LOOP_TRIGGERS)[number];

/** The offers that start a loop; a new cycle has a request of its own. */
export const LOOP_START_TRIGGERS = ["pivot2", "pivot8", "fix3"] as const;
export type LoopStartTrigger = (typeof LOOP_START_TRIGGERS)[number];

/** Why a version of the stages was saved. */
export const LOOP_REASONS = ["pivot", "fix", "cycle"] as const;
export type LoopReason = (typeof LOOP_REASONS)[number];
