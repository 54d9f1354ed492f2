import { TEAM_PHASES, TEAM_STATE_NAMES } from "../team/team-phase.ts";
import { empty, id, longText, provider, time } from "./fields.ts";
import {
  arrayOf,
  bool,
  literal,
  nullOr,
  num,
  object,
  oneOf,
  str,
  unknownValue,
  where,
} from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";
import { REPO_STATES } from "./projects.ts";

/** Who checks a team's work: another tool, or Claude in a session of its own. */
export const TESTER_KINDS = ["codex", "antigravity", "claude-fresh"] as const;
export type TesterKind = (typeof TESTER_KINDS)[number];

export { TEAM_STATE_NAMES as TEAM_STATES } from "../team/team-phase.ts";

/** The profile of each role. */
export const roles = object({ pm: id, builder: id, tester: id });

export const TEAM_STOP_REASONS = [
  "done",
  "no_progress",
  "needs_user",
  "context_full",
  "outside_cause",
] as const;
export type TeamStopReason = (typeof TEAM_STOP_REASONS)[number];

export const TEAM_STOP_ACTIONS = [
  "continue_stronger_model",
  "approve_repaired_check",
  "show_checker_more",
  "answer_question",
  "retry_later",
  "split_smaller",
  "accept_as_is",
] as const;
export type TeamStopAction = (typeof TEAM_STOP_ACTIONS)[number];

export const TEAM_WEIGHTS_VIEW = ["medium", "heavy"] as const;
export const TEAM_ANSWER_MAX = 8_000;
export const TEAM_PLAN_MESSAGE_MAX = 8_000;
export const TEAM_QUESTION_MAX = 4_000;

const run = object({ runId: id });
const project = object({ projectId: id });
const hash = str(1, 128);

export const teamRequestValidators = {
  "team.start": object({ projectId: id, brief: longText, roles }),
  "team.status": run,
  "team.current": project,
  "team.continue": run,
  /** The hash names the checklist that the user saw. */
  "team.approveChecklist": object({ runId: id, checklistHash: hash }),
  "team.decide": object(
    { runId: id, action: oneOf(TEAM_STOP_ACTIONS) },
    { input: str(1, TEAM_ANSWER_MAX) },
  ),
  "team.setWeight": object({ runId: id, weight: oneOf(TEAM_WEIGHTS_VIEW) }),
  "team.resume": object({ runId: id, profileId: id }),
  "team.stop": run,
  "team.planMessage": object({ runId: id, text: str(1, TEAM_PLAN_MESSAGE_MAX) }),
  "team.savePoints": project,
  "team.restore": object({ projectId: id, savePointId: id, confirmed: literal(true) }),
};

const itemIds = arrayOf(str(), 100);
const profileIds = arrayOf(id, 50);
const modelLabel = str(1, 100);
const words = str(1, 4_000);

/** The longest name of a save point; a commit of somebody else may have a longer one. */
export const SAVE_POINT_SUMMARY_MAX = 4_000;

/** One commit of the project. */
export const isSavePoint = object(
  { id, at: time, summary: str(0, SAVE_POINT_SUMMARY_MAX) },
  { role: str(1, 64) },
);
export type SavePoint = Guarded<typeof isSavePoint>;

const stopCard = object(
  {
    reason: oneOf(TEAM_STOP_REASONS),
    model: object({ provider }, { name: modelLabel }),
    recommend: nullOr(str(1, 64)),
    offered: arrayOf(oneOf(TEAM_STOP_ACTIONS), TEAM_STOP_ACTIONS.length),
    notVerified: itemIds,
  },
  {
    cause: words,
    causeKey: str(1, 300),
    strongerModel: object({ provider, profileLabel: str() }, { name: modelLabel }),
    question: words,
    repairedCheck: object({ id, hash, why: words }, { argv: arrayOf(str(1, 1_000), 50) }),
    decided: str(1, 64),
  },
);

/**
 * Why a team run stopped, and what the user may choose. A card may come without a cause: a lead
 * that gave blank words must not cost the user the whole card.
 */
export const isTeamStopView = where(
  stopCard,
  ({ cause, causeKey, recommend, offered }) =>
    (cause === undefined || causeKey === undefined) &&
    (recommend === null ? offered.length === 0 : offered.some((action) => action === recommend)),
);
export type TeamStopView = Guarded<typeof isTeamStopView>;

const TEAM_ROLES = ["pm", "builder", "tester"] as const;
const roleState = oneOf(["waiting", "done", "paused"]);

/** A team run as the page sees it. */
export const isTeamRunView = object(
  {
    runId: id,
    projectId: id,
    state: oneOf(TEAM_STATE_NAMES),
    round: num,
    roles,
    /** Pictures as data addresses. */
    screenshots: arrayOf(str(1, 3_000_000), 200),
    phase: oneOf(TEAM_PHASES),
  },
  {
    /** Read by the page with care: a planner's words, not checked here. */
    checklist: unknownValue,
    checklistHash: hash,
    verdict: unknownValue,
    resetAt: time,
    otherProfiles: profileIds,
    weight: oneOf(TEAM_WEIGHTS_VIEW),
    weightMoved: literal(true),
    stop: isTeamStopView,
    notIndependent: itemIds,
    rev: num,
    stopped: bool,
    resumable: literal(true),
    errorKey: str(1, 300),
    errorModel: modelLabel,
    pause: object({
      role: oneOf(TEAM_ROLES),
      provider,
      profileId: id,
      profileLabel: str(),
      notLoggedIn: arrayOf(provider, 3),
    }),
    roleStates: object({ pm: roleState, builder: roleState, tester: roleState }),
    sameProviderProfiles: profileIds,
    changedFiles: object({ count: num, names: arrayOf(str(1, 4_096), 50) }),
    question: str(1, TEAM_QUESTION_MAX),
    selfFix: bool,
    planNotesCount: num,
    /** Which part of a job that was split into parts. */
    job: object({ index: num, total: num, titles: arrayOf(str(1, 120), 3) }),
  },
);
export type TeamRunView = Guarded<typeof isTeamRunView>;

export const teamResponses = {
  "team.start": run,
  "team.status": object({ run: isTeamRunView }),
  "team.current": object({}, { run: isTeamRunView }),
  "team.continue": empty,
  "team.approveChecklist": empty,
  "team.decide": empty,
  "team.setWeight": empty,
  "team.resume": empty,
  "team.stop": empty,
  "team.planMessage": empty,
  "team.savePoints": object({ points: arrayOf(isSavePoint, 1_000), repo: oneOf(REPO_STATES) }),
  "team.restore": object({ branch: str(1, 300) }),
};
