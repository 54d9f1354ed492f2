import type { IpcError } from "@app/shared/ipc/errors";
import type { ErrorCategory } from "@app/shared/runs/run-events";

export type FailureCause =
  | { readonly kind: "chat"; readonly category: ErrorCategory; readonly detail?: string }
  | ({ readonly kind: "ipc" } & Pick<IpcError, "code" | "key" | "reason">);

/** Whether trying again can help: never, probably soon, or who knows. */
export type ErrorClass = "no_retry" | "transient" | "other";

/** Details that are words of ours; others may carry what a tool printed. */
const KNOWN_DETAIL = /^(?:[a-z][a-z0-9_]{0,63}|exit_-?\d{1,10})$/;

/** By this a failure is known again. */
export function errorSignature(cause: FailureCause): string {
  if (cause.kind === "ipc")
    return ["ipc", cause.code, cause.key ?? "", cause.reason ?? ""].join("|");
  const detail = cause.detail && KNOWN_DETAIL.test(cause.detail) ? cause.detail : "";
  return ["chat", cause.category, detail].join("|");
}

const NO_RETRY_KEYS = ["errors.not_allowed", "errors.file_unreadable"];
const PASSING_REASON = /^(?:network|timeout|http_429|http_5\d\d)$/;

/** Whether the failure, told by its signature's fields, passes by itself. */
export function isTransient([from, ...fields]: readonly string[]): boolean {
  if (from === "chat") return fields[0] === "network" || fields[0] === "timeout";
  const [, key, reason = ""] = fields;
  return key === "publish.error.upload_failed" && PASSING_REASON.test(reason);
}

export function errorClass(signature: string): ErrorClass {
  const fields = signature.split("|");
  const [from, kind, detail = ""] = fields;
  const hopeless =
    from === "chat"
      ? kind === "bad_output" && detail === "structured_output"
      : NO_RETRY_KEYS.includes(detail);
  if (hopeless) return "no_retry";
  return isTransient(fields) ? "transient" : "other";
}
