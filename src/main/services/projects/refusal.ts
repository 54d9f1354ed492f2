/*
 * Builds the errors with which project operations refuse, pairing a message key from a closed list
 * with an error code that is "failed" unless the caller gives another.
 */
import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { IpcErrorCode } from "@app/shared/ipc/errors";

export type ProjectErrorKey =
  | `projects.error.${"bad_answer" | "bad_name" | "bad_title" | "create_failed" | "env_import" | "no_pick" | "not_found" | "not_loose" | "remove_busy" | "save_points_needed" | "template_missing" | "unsafe_root"}`
  | "setup.fix.git.missing"
  | "setup.fix.python.missing"
  | "errors.unknown";

/** What an operation on projects throws to refuse. */
export function refusal(key: ProjectErrorKey, code: IpcErrorCode = "failed"): IpcHandlerError {
  return new IpcHandlerError(code, key);
}

/**
 * A function, so each refusal gets an error of its own.
 */
export const unsafeRoot = () => refusal("projects.error.unsafe_root", "unsupported");
