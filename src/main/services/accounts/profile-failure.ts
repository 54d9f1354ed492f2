import { ProfileError } from "@app/core/profiles/profile-error";
import { IpcHandlerError } from "@app/shared/ipc/errors";

/** A refusal around an AI account as the page is told of it; any other error passes as it is. */
export function profileFailure(error: unknown): unknown {
  if (!(error instanceof ProfileError)) return error;
  const { code, messageKey, by } = error;
  const isDuplicate = code === "profile_duplicate" && by !== undefined;
  return new IpcHandlerError("failed", messageKey, isDuplicate ? { blockedBy: by } : {});
}
