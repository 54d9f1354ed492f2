import { ProfileError } from "@app/core/profiles/profile-error";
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

/** What a request is answered for a refusal around AI accounts; any other failure stays itself. */
export function profileFailure(error: unknown): unknown {
  if (!(error instanceof ProfileError)) return error;
  const extras = error.by === undefined ? {} : { blockedBy: error.by };
  return new IpcHandlerError("failed", error.messageKey, extras);
}
