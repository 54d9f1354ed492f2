/*
 * Guards the messages that check a machine, install programs and sign in. The item lists drive it:
 * the full list bounds what can be checked, while the shorter ones bound what can be installed or
 * stepped through as a login, so a request to install disk is refused. Attempt ids have one form,
 * both in the install answer and in the login step.
 */
import { empty, id } from "./fields.ts";
import { arrayOf, bool, literal, matching, object, oneOf, str } from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";

/** One try to install a program or to sign in. */
export const isAttemptId = matching(/^[A-Za-z0-9-]{1,64}$/);

// oxlint-disable-next-line no-control-regex -- control characters are what it keeps out
export const loginCode = matching(/^[^\u0000-\u001f\u007f]{1,4096}$/);

/** Setup checks, in the order in which they are answered. */
export const SETUP_ITEMS = [
  "windows",
  "user_folder",
  "disk",
  "git",
  "node",
  "python",
  "cli_claude",
  "cli_codex",
  "cli_antigravity",
  "login_claude",
  "login_codex",
  "login_antigravity",
] as const;
export type SetupItem = (typeof SETUP_ITEMS)[number];

/**
 * Nothing ties this list to SETUP_ITEMS, so an item that is renamed must be changed in both; the
 * same goes for LOGIN_ITEMS.
 */
export const INSTALLABLE_ITEMS = [
  "git",
  "node",
  "python",
  "cli_claude",
  "cli_codex",
  "cli_antigravity",
] as const;
export type InstallableItem = (typeof INSTALLABLE_ITEMS)[number];
export const installable = oneOf(INSTALLABLE_ITEMS);

export const LOGIN_ITEMS = ["login_claude", "login_codex", "login_antigravity"] as const;
export type LoginItem = (typeof LOGIN_ITEMS)[number];

export const SETUP_STATES = ["ok", "missing", "outdated", "error"] as const;

/**
 * An install passes only with consent set to true. In setup.loginStep, code is optional for every
 * action, so a request that passed the guard with the action code may still carry no code.
 */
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

/**
 * The cap on checks grows with the item list, now 2 times 12, or 24. The guard does not ask that
 * the items be distinct or complete.
 */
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
