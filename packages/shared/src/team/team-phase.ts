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

/** The phases in which the team's AI is at work. */
export const PHASES_AGENT_RUNNING: ReadonlySet<TeamPhase> = new Set<TeamPhase>([
  "planning",
  "working",
  "checking",
]);

/** The phases in which the user has something to do. */
export const PHASES_WAITING_USER: ReadonlySet<TeamPhase> = new Set<TeamPhase>([
  "waiting_answer",
  "waiting_plan_approval",
  "waiting_permission",
  "paused_quota",
  "paused_account",
  "waiting_decision",
  "waiting_next_part",
  "part_handoff_failed",
  "interrupted",
  "error",
]);

/** The phases in which the team keeps the project to itself: chats only read, merges wait. */
export const PHASES_HOLDING: ReadonlySet<TeamPhase> = new Set<TeamPhase>([
  "planning",
  "waiting_answer",
  "waiting_plan_approval",
  "working",
  "waiting_permission",
  "checking",
  "paused_quota",
  "paused_account",
  "part_handoff_failed",
  "interrupted",
  "error",
]);
