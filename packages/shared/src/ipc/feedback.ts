/*
 * Two guard tables with the same channel names, one for the page's requests, one for the answers.
 */
import { empty, id } from "./fields.ts";
import { bool, object } from "./guard-kit.ts";

export const feedbackRequestValidators = {
  "feedback.copyDiagnostics": object({}, { projectId: id }),
  "feedback.openGroup": empty,
};

export const feedbackResponses = {
  "feedback.copyDiagnostics": empty,
  "feedback.openGroup": object({ opened: bool }),
};
