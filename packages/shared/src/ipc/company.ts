/** The company compass: what its pages ask for, and what they are answered. */
import { isCountdownInput } from "../company/countdown.ts";
import { LOOP_START_TRIGGERS, LOOP_TRIGGERS } from "../company/loops.ts";
import { POSITION_Q1 } from "../company/position.ts";
import { TASK_NOTE_MAX } from "../company/stage-limits.ts";
import { REVIEW_WEEK_FORM } from "../company/weekly-review.ts";
import { empty } from "./formats.ts";
import {
  arrayOf,
  bool,
  matching,
  nullOr,
  num,
  object,
  oneOf,
  recordOf,
  str,
  unknownValue,
  where,
} from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";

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

export const isPositionAnswers = object({ q1: oneOf(POSITION_Q1), q2: bool }, { q3: bool });
export type PositionAnswers = Guarded<typeof isPositionAnswers>;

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
