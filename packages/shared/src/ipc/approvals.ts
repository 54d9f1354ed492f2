import { APPROVAL_REMEMBER_KINDS } from "../runs/approval-classes.ts";
import { empty, id } from "./formats.ts";
import { arrayOf, object, oneOf, str } from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";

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
