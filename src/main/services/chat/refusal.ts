import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { IpcErrorCode } from "@app/shared/ipc/errors";

export type ChatErrorKey =
  | `chat.error.${"attachment_missing" | "busy" | "changeDenied" | "folderMissing" | "mergePending" | "not_image" | "tooManyTasks"}`
  | `company.error.${"bad_stage" | "stage_project"}`
  | "errors.not_allowed"
  | "errors.unknown"
  | "tasks.error.notFound";

/** What the chat throws to refuse. */
export const chatRefusal = (key: ChatErrorKey, code: IpcErrorCode = "failed"): IpcHandlerError =>
  new IpcHandlerError(code, key);

/** A request that a page of ours would not make. */
export const badRequest = (): IpcHandlerError => chatRefusal("errors.unknown", "invalid_request");
