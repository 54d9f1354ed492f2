/*
 * Turns any thrown value into one log entry and one event for the page. The log gets the source,
 * name, code and category, but not the message; the page gets the category alone.
 */
import { ERROR_CATEGORIES } from "@app/shared/runs/run-events";
import type { ErrorCategory } from "@app/shared/runs/run-events";
import type { Logger } from "@app/shared/log";
import type { Emit } from "../ipc/event-bus.ts";

export type ErrorSource = "start" | "main" | "main_promise" | "smoke" | "smoke_flow";
export type ReportError = (source: ErrorSource, error: unknown) => void;

type ErrorFields = {
  readonly name?: unknown;
  readonly code?: unknown;
  readonly category?: unknown;
};

function errorCategory({ category }: ErrorFields): ErrorCategory {
  return ERROR_CATEGORIES.find((known) => known === category) ?? "unknown";
}

/** An uncaught failure: a line in the log, and a word to the page. */
export function createErrorReport(log: () => Logger | undefined, emit: Emit): ReportError {
  return (source, error) => {
    // Anything can be thrown, so a non-object is read as having no fields: throw "x" is logged
    // with name "string", code null and category "unknown".
    const fields: ErrorFields = typeof error === "object" && error !== null ? error : {};
    const category = errorCategory(fields);
    const { name, code } = fields;
    // The logger is looked up at the time of the failure, because an error can come before it
    // exists; the event is emitted either way.
    log()?.error("error_uncaught", {
      source,
      name: typeof name === "string" ? name : typeof error,
      code: typeof code === "string" || typeof code === "number" ? code : null,
      category,
    });
    emit({ kind: "app_error", category });
  };
}
