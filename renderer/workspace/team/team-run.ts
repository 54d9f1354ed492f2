import type { TeamRunView } from "@app/shared/ipc/team";
import { PHASES_HOLDING } from "@app/shared/team/team-phase";

/** While the team keeps the project to itself, other chats only read. */
export const holdsProject = ({ phase }: TeamRunView): boolean => PHASES_HOLDING.has(phase);

/** What the run's planner waits for: messages then go to the planner. */
export function plannerChannel(run: TeamRunView): "question" | "plan" | undefined {
  if (run.phase === "waiting_answer") return "question";
  return run.phase === "waiting_plan_approval" ? "plan" : undefined;
}
