import { APPROVAL_REMEMBER_KINDS } from "../runs/approval-classes.ts";
import { empty, id } from "./fields.ts";
import { arrayOf, object, oneOf, str } from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";

/** The limits of a question that an AI tool asks, and of its answer, in UTF-16 units. */
export const QUESTION_TEXT_MAX = 1_000;
export const QUESTION_DESCRIPTION_MAX = 1_000;
export const QUESTION_ANSWER_MAX = 2_000;

/** The longest plan that an AI tool submits for approval. */
export const PLAN_TEXT_MAX = 20_000;

/** Whether a plan has something to read at its beginning. */
export function isReadablePlan(text: string): boolean {
  for (const character of text.slice(0, 256))
    if (/[\p{L}\p{N}]/u.test(character) && !/\p{Default_Ignorable_Code_Point}/u.test(character))
      return true;
  return false;
}

export const approvalsRequestValidators = {
  "approvals.rules.list": empty,
  "approvals.rules.remove": object({ id }),
};

const rule = object({ id, kind: oneOf(APPROVAL_REMEMBER_KINDS), value: str(1, 300) });
export type ApprovalRuleView = Guarded<typeof rule>;

/** The approvals remembered for one project folder. */
const ruleProject = object({ root: str(0, 4_096), name: str(0, 200), rules: arrayOf(rule, 200) });
export type ApprovalRuleProject = Guarded<typeof ruleProject>;

export const approvalsResponses = {
  "approvals.rules.list": object({ projects: arrayOf(ruleProject, 1_000) }),
  "approvals.rules.remove": empty,
};
