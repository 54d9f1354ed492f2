import {
  LOGIN_ITEMS,
  SETUP_ITEMS,
  SETUP_STATES,
  empty,
  id,
  installable,
  isAttemptId,
  loginCode,
} from "./formats.ts";
import { arrayOf, bool, literal, object, oneOf, str } from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";

export const setupRequestValidators = {
  "setup.check": empty,
  "setup.checkItem": object({ item: oneOf(SETUP_ITEMS) }, { fresh: literal(true) }),
  "setup.installPlan": object({ item: installable }),
  "setup.install": object({ item: installable, consent: literal(true) }),
  "setup.cancel": object({ item: installable }),
  "setup.login": object({ profileId: id }),
  "setup.loginPlan": object({ profileId: id }),
  "setup.loginStep": object(
    {
      item: oneOf(LOGIN_ITEMS),
      attempt: isAttemptId,
      action: oneOf(["reopen", "cancel", "code", "device"]),
    },
    { code: loginCode },
  ),
};

/** One item of the machine check. */
export const isSetupCheck = object(
  { item: oneOf(SETUP_ITEMS), state: oneOf(SETUP_STATES), blocking: bool },
  {
    fixKey: str(1, 300),
    version: str(),
    action: literal("accounts"),
    optional: literal(true),
  },
);
export type SetupCheck = Guarded<typeof isSetupCheck>;

export const isSetupInstallAnswer = object({ started: literal(true), attempt: isAttemptId });
export type SetupInstallAnswer = Guarded<typeof isSetupInstallAnswer>;

const shownCommand = str(0, 2_000);

export const setupResponses = {
  "setup.check": object({ checks: arrayOf(isSetupCheck, 2 * SETUP_ITEMS.length) }),
  "setup.checkItem": object({ check: isSetupCheck }),
  "setup.installPlan": object({
    method: oneOf(["command", "download_page"]),
    display: shownCommand,
  }),
  "setup.install": isSetupInstallAnswer,
  "setup.cancel": object({ result: oneOf(["killed", "partly", "not_running"]) }),
  "setup.login": object({ started: literal(true) }),
  "setup.loginPlan": object({ display: shownCommand }),
  "setup.loginStep": object({ done: bool }),
};
