/** What the AI is told with a refusal. */
export const ASK_DENY_MESSAGE = "Ask the user in your reply text instead.";
export const QUESTION_SKIPPED =
  "The user closed the question without answering. Do not ask it again; carry on with your best judgement, or ask in your reply text.";
export const QUESTION_TIMEOUT =
  "The user did not answer the question in time. Do not ask it again; carry on with your best judgement, or ask in your reply text.";
export const PLAN_HOLD =
  "Plan mode: change nothing and run nothing until the user approves your plan. Finish the plan and call ExitPlanMode.";
export const PLAN_TOO_LONG =
  "The plan is too long to show. Shorten it to under 20,000 characters and call ExitPlanMode again.";
export const PLAN_MISSING = "Call ExitPlanMode with the whole plan in its plan field.";
export const PLAN_DECLINED =
  "The user did not approve the plan. Change nothing; end your reply by asking what to change.";
export const PLAN_TIMEOUT =
  "The user did not approve the plan in time. Change nothing; end your reply with the plan.";
export const DENY_MESSAGE =
  "The user declined this step. Do not retry it another way; carry on with the rest, or say in your reply what you need from the user.";
