import type { TeamRunView } from "@app/shared/ipc/team";
import { PHASES_HOLDING, type TeamPhase } from "@app/shared/team/team-phase";

/** In these phases the team keeps the project to itself: other chats only read. */
export const isHoldingPhase = (phase: TeamPhase): boolean => PHASES_HOLDING.has(phase);

export const isRunOver = ({ state }: TeamRunView): boolean =>
  state === "passed" || state === "stopped";

/** The run paused or was stopped with work that the user can already look at. */
export const hasPartialResult = (run: TeamRunView): boolean =>
  run.changedFiles !== undefined &&
  (run.state === "paused_quota" || run.state === "paused_account" || run.stopped === true);

/** What the run's planner waits for: messages then go to the planner. */
export function plannerChannel(run: TeamRunView): "question" | "plan" | undefined {
  if (run.phase === "waiting_answer") return "question";
  return run.phase === "waiting_plan_approval" ? "plan" : undefined;
}
