/*
 * Passes the brief of a chat to the project's team and turns each outcome into a notice for the
 * user. `handOff` first asks whether a team is active: an active one gets the brief as a message
 * to its planner, if its phase allows that. Otherwise the roles are resolved and a new run is
 * started. Refusals and caught errors both end in `refused`, so the caller reads one kind of
 * answer.
 */
import { resolveHandoffRoles } from "@app/core/team/chat-handoff";
import type { HandoffRoles, TeamHandoff } from "@app/core/team/chat-handoff";
import type { ChatNotice } from "@app/shared/ipc/chat-records";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { TeamPhase } from "@app/shared/team/team-phase";
import { errorName } from "../../log/error-name.ts";
import type { ChatDeps } from "./ports.ts";

/** The phases in which the planner takes a message. */
const PLANNER_PHASES: ReadonlySet<TeamPhase> = new Set<TeamPhase>([
  "waiting_plan_approval",
  "waiting_answer",
]);

/**
 * Keyed by the failure codes of `HandoffRoles`, so a code added there does not compile until it
 * has a text key here.
 */
const REFUSAL_KEYS: Readonly<Record<Extract<HandoffRoles, { ok: false }>["code"], string>> = {
  TESTER_IS_BUILDER: "teamRun.refusal.TESTER_IS_BUILDER",
  UNKNOWN_PROFILE: "profiles.error.notFound",
};

const refused = (key: string, blockedBy?: string): ChatNotice => ({
  type: "teamRefused",
  key,
  ...(blockedBy !== undefined && { blockedBy }),
});

/** Starts the team on what a chat hands over; answers what the user is told of it. */
export async function handOff(
  deps: Pick<ChatDeps, "team" | "roleCandidates" | "log">,
  handoff: TeamHandoff,
  profileId: string,
  projectId: string,
): Promise<ChatNotice> {
  const { team, log } = deps;
  if (!team || !deps.roleCandidates) return refused("team.error.other");
  try {
    if (await team.isActive(projectId)) {
      // Without `planMessage` or a view there is nobody to take the brief, which ends as busy on
      // the next line.
      const view = team.planMessage && (await team.view?.(projectId));
      if (!view || !PLANNER_PHASES.has(view.phase)) return { type: "busy" };
      await team.planMessage?.(view.runId, handoff.brief);
      return { type: "teamStarted", teamRunId: view.runId };
    }
    const chosen = resolveHandoffRoles(profileId, handoff, await deps.roleCandidates());
    if (!chosen.ok) return refused(REFUSAL_KEYS[chosen.code]);
    const started = await team.start(projectId, handoff.brief, chosen.roles, handoff.weight);
    if (started.ok) return { type: "teamStarted", teamRunId: started.runId };
    const isDuplicate = started.key === "profiles.error.profile_duplicate";
    return refused(started.key, isDuplicate ? started.blockedBy : undefined);
  } catch (error) {
    log.warn("chat_handoff_failed", { projectId, name: errorName(error) });
    // An error of another class, or one with an empty key, falls through to the general text.
    return refused((error instanceof IpcHandlerError && error.key) || "team.error.other");
  }
}
