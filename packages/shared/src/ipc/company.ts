/** The company compass: what its pages ask for, and what they are answered. */
import { COUNTDOWN_FIGURES, isCountdownInput } from "../company/countdown.ts";
import { POSITION_REASONS, isPositionAnswers } from "../company/position.ts";
import { empty, time } from "./fields.ts";
import {
  anyNumber,
  anyOf,
  anyText,
  arrayOf,
  bool,
  literal,
  matching,
  nullOr,
  num,
  object,
  oneOf,
  recordOf,
  str,
  tagged,
  unknownValue,
  where,
} from "./guard-kit.ts";
import type { Guard, Guarded } from "./guard-kit.ts";

/** The internal project of the company area: guide chats and the company's AI runs work in its folder. */
export const COMPANY_PROJECT_ID = "company-guide";

/** The kinds of business that the compass knows. */
export const COMPASS_KINDS = ["service", "digital", "goods"] as const;
export type CompassKind = (typeof COMPASS_KINDS)[number];

export const STAGE_STATUSES = ["empty", "working", "documented", "passed"] as const;
export type StageStatus = (typeof STAGE_STATUSES)[number];

/** Who made a change in the company history. */
export const HISTORY_WHO = ["you", "ai"] as const;
export type HistoryWho = (typeof HISTORY_WHO)[number];

export const IMPORT_STATES = ["none", "reading", "ready"] as const;
export type ImportState = (typeof IMPORT_STATES)[number];

/** The longest one-page company summary, in code points. */
export const SUMMARY_MAX = 2_500;
/** The longest note on a stage task, in UTF-16 units. */
export const TASK_NOTE_MAX = 2_000;
/** The longest draft, in code points; a deliverable that can become a stage answer has the answer's limit. */
export const DRAFT_MAX = 12_000;

/** How far a stage is proven: a guess, words, an artifact, money. */
export const EVIDENCE_LEVELS = [0, 1, 2, 3] as const;
export type EvidenceLevel = (typeof EVIDENCE_LEVELS)[number];

export const isEvidenceLevel: Guard<EvidenceLevel> = (value): value is EvidenceLevel =>
  EVIDENCE_LEVELS.some((level) => level === value);

/** What offers a way back through the stages. */
export const LOOP_TRIGGERS = ["pivot2", "pivot8", "fix3", "cycle"] as const;
export type LoopTrigger = (typeof LOOP_TRIGGERS)[number];

/** The offers that start a loop; a new cycle has a request of its own. */
export const LOOP_START_TRIGGERS = ["pivot2", "pivot8", "fix3"] as const;
export type LoopStartTrigger = (typeof LOOP_START_TRIGGERS)[number];

/** Why a version of the stages was saved. */
export const LOOP_REASONS = ["pivot", "fix", "cycle"] as const;
export type LoopReason = (typeof LOOP_REASONS)[number];

/** The countdown figures that a weekly review can carry: all but the deadline. */
export const REVIEW_FIGURE_KINDS = ["moneyDays", "revenueGap", "customersGap", "custom"] as const;
export type ReviewFigureKind = (typeof REVIEW_FIGURE_KINDS)[number];

/** An ISO 8601 week, as in "2026-W07". */
export const REVIEW_WEEK_FORM = /^\d{4}-W(?:0[1-9]|[1-4]\d|5[0-3])$/;

/** Which stages exist is the company service's to say. */
export const stageNumber = num;
export const numOrNull = nullOr(num);
export const kindText = str(1, 20);
export const kindOrNull = nullOr(kindText);
export const reviewWeek = matching(REVIEW_WEEK_FORM);
export const reviewFigure = object({ kind: kindText, value: num });
export const reviewFigureOrNull = nullOr(reviewFigure);

const projectId = str(1, 100);
const deliverableId = str(1, 40);
const loopMark = str(1, 40);

const evidenceShape = object({ n: stageNumber, level: numOrNull }, { note: str(0, 1_000) });
/** A note is either left out or a text: a note lost on its way must not clear the stored one. */
export const setEvidenceRequest = where(
  evidenceShape,
  (request) => !Object.hasOwn(request, "note") || typeof request.note === "string",
);

export const companyRequestValidators = {
  "company.stages.list": empty,
  "company.stage.get": object({ n: stageNumber }),
  "company.stage.saveAnswers": object({ n: stageNumber, answers: recordOf(unknownValue, 200) }),
  "company.stage.setTask": object(
    { n: stageNumber, taskId: str(1, 60), done: bool },
    { note: str(0, TASK_NOTE_MAX) },
  ),
  "company.stage.confirmPass": object({ n: stageNumber, passed: bool }),
  "company.stage.writeDocument": object({ n: stageNumber }),
  "company.profile.get": empty,
  "company.history.undo": object({ id: str(1, 100) }),
  "company.import.pickFolder": empty,
  "company.import.start": object({}, { projectId }),
  "company.import.stop": empty,
  "company.import.get": empty,
  "company.import.apply": object({
    accept: arrayOf(object({ n: stageNumber, ids: arrayOf(str(1, 60), 200) }), 20),
  }),
  "company.import.discard": empty,
  "company.compass.get": empty,
  "company.compass.setPosition": object({ answers: isPositionAnswers }),
  "company.compass.clearPosition": empty,
  "company.compass.setCountdown": object({ countdown: isCountdownInput }),
  "company.compass.setCountdownEnabled": object({ enabled: bool }),
  "company.stage.setEvidence": setEvidenceRequest,
  "company.draft.write": object({ n: stageNumber, id: deliverableId }),
  "company.draft.get": object({ n: stageNumber }),
  "company.draft.saveTo": object({ n: stageNumber, id: deliverableId, projectId }),
  "company.loop.start": object({ trigger: oneOf(LOOP_START_TRIGGERS), mark: loopMark }),
  "company.loop.dismiss": object({ trigger: oneOf(LOOP_TRIGGERS), mark: loopMark }),
  "company.versions.list": empty,
  "company.version.get": object({ k: num }),
  "company.cycle.start": object({ mark: loopMark }),
  "company.compass.setKind": object({ kind: kindOrNull }),
  "company.review.get": empty,
  "company.review.save": object(
    { expectedWeek: reviewWeek, done: str(0, 4_000), next: str(0, 600) },
    { figure: reviewFigureOrNull },
  ),
  "company.review.setEnabled": object({ enabled: bool }),
  "company.review.ask": object({ expectedWeek: reviewWeek }),
};

const scalar = anyOf(anyText, anyNumber);

export const isAnswerValue = anyOf(anyText, anyNumber, arrayOf(recordOf(scalar, 100), 1_000));
export type AnswerValue = Guarded<typeof isAnswerValue>;

export const isTaskTick = object({ done: bool, at: time }, { note: str(0, TASK_NOTE_MAX) });
export type TaskTick = Guarded<typeof isTaskTick>;

export const isEvidenceMark = object(
  { level: isEvidenceLevel, at: anyText },
  { note: str(0, 1_000) },
);
export type EvidenceMark = Guarded<typeof isEvidenceMark>;

const answers = recordOf(isAnswerValue, 500);
const tasks = recordOf(isTaskTick, 500);

const isStageRow = object(
  { n: num, status: oneOf(STAGE_STATUSES) },
  { updatedAt: time, evidence: object({ level: isEvidenceLevel }) },
);
export type StageRow = Guarded<typeof isStageRow>;

/** A stage's document, whether it found the answers enough, and what it missed. */
const isStageDocument = object({
  markdown: anyText,
  enough: bool,
  missing: arrayOf(anyText, 10_000),
  writtenAt: anyText,
});
export type StageDocument = Guarded<typeof isStageDocument>;

export const isStageView = object(
  { answers, tasks },
  { passedAt: time, evidence: isEvidenceMark, document: isStageDocument },
);
export type StageView = Guarded<typeof isStageView>;

/** One stage of a saved version. */
export const isVersionStageView = object(
  { n: num },
  { answers, tasks, passedAt: time, evidence: isEvidenceMark, document: anyText },
);
export type VersionStageView = Guarded<typeof isVersionStageView>;

export const isDraft = object({
  id: deliverableId,
  firstLine: anyText,
  body: anyText,
  at: str(0, 64),
});
export type Draft = Guarded<typeof isDraft>;

const isHistoryRow = object({
  id: str(),
  at: time,
  who: oneOf(HISTORY_WHO),
  file: str(0, 1_024),
  section: str(1, 64),
});
export type HistoryRow = Guarded<typeof isHistoryRow>;

export const isCompanyProfileView = object({
  summary: str(0, 10_000),
  documents: arrayOf(object({ n: num, writtenAt: time }), 20),
  drafts: arrayOf(object({ n: num, id: deliverableId, at: time }), 1_000),
  history: arrayOf(isHistoryRow, 10_000),
});
export type CompanyProfileView = Guarded<typeof isCompanyProfileView>;

/** An answer found in the imported folder, beside the one that is stored now. */
const isProposedAnswer = object(
  { id: str(), value: isAnswerValue },
  { source: str(0, 2_000), current: isAnswerValue },
);
export type ProposedAnswer = Guarded<typeof isProposedAnswer>;

export const isImportProposalView = object({
  at: time,
  folderName: str(0, 1_000),
  note: str(0, 10_000),
  dropped: num,
  stages: arrayOf(object({ n: num, items: arrayOf(isProposedAnswer, 1_000) }), 20),
});
export type ImportProposalView = Guarded<typeof isImportProposalView>;

export const isNextStep = tagged("kind", {
  task: object({ kind: literal("task"), id: str() }),
  question: object({ kind: literal("question"), id: str() }),
  document: object({ kind: literal("document") }),
  confirm: object({ kind: literal("confirm") }),
  done: object({ kind: literal("done") }),
});
export type NextStep = Guarded<typeof isNextStep>;

/** What a countdown shows today, beside its own figures. */
const today = {
  enabled: bool,
  confirmedAt: time,
  shape: oneOf(["date", "gap"]),
  left: num,
  sinceDays: num,
  stale: bool,
};
const unit = oneOf(["days", "money", "count"]);

export const countdown = tagged("kind", {
  moneyDays: object({ ...COUNTDOWN_FIGURES.moneyDays, ...today, unit }),
  deadline: object({ ...COUNTDOWN_FIGURES.deadline, ...today, unit }),
  revenueGap: object({ ...COUNTDOWN_FIGURES.revenueGap, ...today, unit }),
  customersGap: object({ ...COUNTDOWN_FIGURES.customersGap, ...today, unit }),
  custom: object({ ...COUNTDOWN_FIGURES.custom, ...today }),
});
export type CountdownView = Guarded<typeof countdown>;

/** Nothing in it is set at first. */
export const isCompassView = object(
  {},
  {
    position: object({
      answers: isPositionAnswers,
      stage: num,
      reason: oneOf(POSITION_REASONS),
      at: time,
    }),
    suggested: object({ stage: num, next: isNextStep }),
    countdown,
    kind: oneOf(COMPASS_KINDS),
    cycle: object({ n: num, startedAt: time }),
  },
);
export type CompassView = Guarded<typeof isCompassView>;

export const isVersionView = object({
  k: num,
  at: time,
  reason: oneOf(LOOP_REASONS),
  trigger: oneOf(LOOP_TRIGGERS),
  stages: arrayOf(num, 20),
  cycle: num,
});
export type VersionView = Guarded<typeof isVersionView>;

/** The mark tells this offer from an earlier one that the user has dismissed. */
export const isLoopOffer = object({ trigger: oneOf(LOOP_TRIGGERS), mark: loopMark });
export type LoopOffer = Guarded<typeof isLoopOffer>;

export const isWeekReview = object(
  { week: reviewWeek, done: anyText, next: anyText, savedAt: time },
  {
    figure: object({ kind: oneOf(REVIEW_FIGURE_KINDS), value: num }),
    comment: object({ markdown: anyText, at: time, basedOn: time }),
  },
);
export type WeekReview = Guarded<typeof isWeekReview>;

export const isWeekReviewView = object(
  { week: reviewWeek, enabled: bool, due: bool, earlier: arrayOf(isWeekReview, 4) },
  { review: isWeekReview },
);
export type WeekReviewView = Guarded<typeof isWeekReviewView>;

/** The work goes on in the background and reports through events. */
const started = object({ started: literal(true) });

export const companyResponses = {
  "company.stages.list": object({ stages: arrayOf(isStageRow, 20) }),
  "company.stage.get": isStageView,
  "company.stage.saveAnswers": object({ updatedAt: time }),
  "company.stage.setTask": empty,
  "company.stage.setEvidence": object({}, { evidence: isEvidenceMark }),
  "company.draft.write": started,
  "company.draft.get": object({ drafts: arrayOf(isDraft, 1_000) }),
  "company.draft.saveTo": object({ fileName: str(1, 255) }),
  "company.stage.confirmPass": object({}, { passedAt: time }),
  "company.stage.writeDocument": started,
  "company.profile.get": isCompanyProfileView,
  "company.history.undo": empty,
  "company.import.pickFolder": object({ path: str(0, 4_096), big: bool }),
  "company.import.start": started,
  "company.import.stop": empty,
  "company.import.get": object({ state: oneOf(IMPORT_STATES) }, { proposal: isImportProposalView }),
  "company.import.apply": object({ applied: num, stages: arrayOf(num, 20) }),
  "company.import.discard": empty,
  "company.compass.get": isCompassView,
  "company.compass.setPosition": isCompassView,
  "company.compass.clearPosition": isCompassView,
  "company.compass.setCountdown": isCompassView,
  "company.compass.setCountdownEnabled": isCompassView,
  "company.loop.start": object({ k: num }),
  "company.loop.dismiss": empty,
  "company.versions.list": object({
    versions: arrayOf(isVersionView, 10_000),
    offers: arrayOf(isLoopOffer, 4),
  }),
  "company.version.get": object({ meta: isVersionView, stages: arrayOf(isVersionStageView, 20) }),
  "company.cycle.start": object({ k: num, cycle: num }),
  "company.compass.setKind": isCompassView,
  "company.review.get": isWeekReviewView,
  "company.review.save": object({ review: isWeekReview }),
  "company.review.setEnabled": object({ enabled: bool }),
  "company.review.ask": started,
};
