/*
 * Checks the requests and answers of the signals channels; setEnabled answers in the same shape as
 * the state query.
 */
import { empty } from "./fields.ts";
import { bool, object, str } from "./guard-kit.ts";

export const signalsRequestValidators = {
  "signals.state": empty,
  "signals.setEnabled": object({ enabled: bool }),
  "signals.preview": empty,
};

export const signalsResponses = {
  "signals.state": object({ enabled: bool }),
  "signals.setEnabled": object({ enabled: bool }),
  "signals.preview": object({ text: str(0, 16_384) }),
};
