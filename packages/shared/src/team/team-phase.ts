/** The states of a team run, as they are saved. */
export const TEAM_STATE_NAMES = [
  "brief",
  "planned",
  "approved",
  "building",
  "built",
  "evidence_ready",
  "judging",
  "passed",
  "failed",
  "stopped",
  "paused_quota",
  "paused_account",
] as const;
export type TeamStateName = (typeof TEAM_STATE_NAMES)[number];

/** What the user sees of a team run. */
export const TEAM_PHASES = [
  "planning",
  "waiting_answer",
  "waiting_plan_approval",
  "working",
  "waiting_permission",
  "checking",
  "paused_quota",
  "paused_account",
  "waiting_decision",
  "waiting_next_part",
  "part_handoff_failed",
  "interrupted",
  "error",
  "stopped",
  "ended",
  "done",
] as const;
export type TeamPhase = (typeof TEAM_PHASES)[number];
