/*
 * Connects a chat with the project's team in both directions. One way, `createStatusNote` turns
 * the current team view into a note for the chat's AI, naming the buttons that
 * `teamNoteButtonKeys` derives from the same view. The other way, `handOff` gives the chat's brief
 * to the planner of an active team or starts a new run with it. Errors caught on either way are
 * logged and become an ordinary answer: no note, or a refusal notice.
 */
import { resolveHandoffRoles } from "@app/core/team/chat-handoff";
import type { HandoffRoles, TeamHandoff } from "@app/core/team/chat-handoff";
import { teamStatusNote } from "@app/core/team/status-note";
import type { TeamStatusInput } from "@app/core/team/status-note";
import type { ChatNotice } from "@app/shared/ipc/chat-records";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { TeamRunView } from "@app/shared/ipc/team";
import type { TeamPhase } from "@app/shared/team/team-phase";
import { errorName } from "../../log/error-name.ts";
import type { ChatDeps } from "./ports.ts";

const stopActionKey = (action: string): string => `ui.team.stop.action.${action}.label`;

/** The texts of the buttons that the user sees on the team's card. */
export function teamNoteButtonKeys(view: TeamRunView): readonly string[] {
  const { state, stop, job } = view;
  // This flag outranks `state`: once it is set, no state offers a button.
  if (view.stopped) return [];
  if (state === "stopped") {
    // A stop that has been decided has nothing left to press.
    if (!stop || stop.decided !== undefined) return [];
    const others = stop.offered.filter((action) => action !== stop.recommend);
    // The recommended action comes first and is not repeated: offered a, b, c with b recommended
    // gives b, a, c. With no recommendation the offered order stays.
    return [...(stop.recommend === null ? [] : [stop.recommend]), ...others].map(stopActionKey);
  }
  // Job 2 of 3 can be continued; after job 3 of 3 there is nothing to go on to.
  if (state === "passed") return job && job.index < job.total ? ["ui.team.continue"] : [];
  if (state === "planned") return ["ui.team.approve", "ui.team.plan.revise", "ui.team.plan.drop"];
  // Covers all remaining states; an error puts "continue" before "stop".
  return view.errorKey === undefined ? ["ui.team.stop"] : ["ui.team.continue", "ui.team.stop"];
}

/** Tells the AI of a chat what the project's team is doing; undefined without a team run. */
export function createStatusNote({ team, messages, log }: ChatDeps) {
  // Lives as long as the returned function, so a missing label is logged once and not again for
  // each note.
  const missing = new Set<string>();

  /** Null, and told once in the log, when the text is missing. */
  function labelOf(key: string): string | null {
    const label = messages(key);
    // A lookup that gives back the key itself counts as missing, so a raw key does not reach the
    // note as a button's text.
    if (label !== "" && label !== key) return label;
    if (!missing.has(key)) log.warn("team_note_label_missing", { key });
    missing.add(key);
    return null;
  }

  function stopOf({ state, stop }: TeamRunView): TeamStatusInput["stop"] {
    if (state !== "stopped" || !stop) return undefined;
    const { reason, recommend } = stop;
    // A decided stop needs no button text, so "-" fills the field without a lookup.
    if (stop.decided !== undefined) return { reason, recommendLabel: "-", decided: true };
    const recommendLabel = recommend === null ? null : labelOf(stopActionKey(recommend));
    // With no recommendation, or no label for it, the stop is left out of the note altogether.
    return recommendLabel === null ? undefined : { reason, recommendLabel, decided: false };
  }

  return async (projectId: string): Promise<string | undefined> => {
    try {
      const view = await team.view(projectId);
      if (!view) return undefined;
      const stop = stopOf(view);
      const { state, stopped = false, question, errorKey, job } = view;
      // Buttons whose label is missing drop out of the list, and optional fields are added only
      // when the view has them.
      const note = teamStatusNote({
        state,
        stopped,
        question: question !== undefined,
        buttons: teamNoteButtonKeys(view).flatMap((key) => labelOf(key) ?? []),
        ...(stop && { stop }),
        ...(errorKey !== undefined && { errorKey }),
        ...(job && { job }),
      });
      return note ?? undefined;
    } catch (error) {
      // For the caller a failure looks the same as having no team run; only the log tells them
      // apart.
      log.warn("chat_status_note_failed", { name: errorName(error) });
      return undefined;
    }
  };
}

/** The phases in which the planner takes a message. */
const PLANNER_PHASES: ReadonlySet<TeamPhase> = new Set<TeamPhase>([
  "waiting_plan_approval",
  "waiting_answer",
]);

/**
 * The record must hold a key for each failure code of `HandoffRoles`, or it does not compile.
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
  try {
    if (await team.isActive(projectId)) {
      // Stays falsy when the team takes no plan messages, so the brief is answered with busy and
      // not dropped unnoticed.
      const view = team.planMessage && (await team.view(projectId));
      if (!view || !PLANNER_PHASES.has(view.phase)) return { type: "busy" };
      await team.planMessage?.(view.runId, handoff.brief);
      // The id is that of the run already going on: the brief joined it and no second run began.
      return { type: "teamStarted", teamRunId: view.runId };
    }
    const chosen = resolveHandoffRoles(profileId, handoff, await deps.roleCandidates());
    // Roles are settled before `start`, so a refused choice leaves no run behind.
    if (!chosen.ok) return refused(REFUSAL_KEYS[chosen.code]);
    const started = await team.start(projectId, handoff.brief, chosen.roles, handoff.weight);
    if (started.ok) return { type: "teamStarted", teamRunId: started.runId };
    const isDuplicate = started.key === "profiles.error.profile_duplicate";
    // `blockedBy` goes along with the duplicate-profile refusal alone; for other keys it is left
    // out.
    return refused(started.key, isDuplicate ? started.blockedBy : undefined);
  } catch (error) {
    log.warn("chat_handoff_failed", { projectId, name: errorName(error) });
    return refused((error instanceof IpcHandlerError && error.key) || "team.error.other");
  }
}
