import { IpcHandlerError } from "@app/shared/ipc/errors";

/** For what no screen ever asks. */
export const notAllowed = (): IpcHandlerError =>
  new IpcHandlerError("forbidden", "errors.not_allowed");

export type AccountErrorKey =
  | "accounts.error.duplicate"
  | "accounts.error.notLoggedIn"
  | "setup.fix.login.missing";

export const accountRefusal = (key: AccountErrorKey): IpcHandlerError =>
  new IpcHandlerError("failed", key);
