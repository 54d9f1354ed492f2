import { ProfileError } from "@app/core/profiles/profile-error";
import { IpcHandlerError } from "@app/shared/ipc/errors";

/** What a request is answered for a refusal around AI accounts; any other failure stays itself. */
export function profileFailure(error: unknown): unknown {
  if (!(error instanceof ProfileError)) return error;
  const extras = error.by === undefined ? {} : { blockedBy: error.by };
  return new IpcHandlerError("failed", error.messageKey, extras);
}
