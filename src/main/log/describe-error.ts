import type { EventLog, LogFields } from "@app/shared/log";
import { scrubErrorText } from "./scrub.ts";
import { KNOWN_ERROR_CODES, KNOWN_ERROR_NAMES, TRUSTED_MESSAGES } from "./trusted-texts.ts";

/** An error as the log may hold it: every field comes from a closed list, none from a person's data. */
export type ErrorDescription = {
  readonly name: string;
  readonly code: string | null;
  readonly message: string;
  readonly key?: string;
};

const WITHHELD = "<withheld>";
const LOCALE_KEY = /^[a-z][a-z0-9_]*(?:\.[a-z0-9_]+){1,4}$/;
const OUTPUT_FIELDS = ["stdout", "stderr", "output"] as const;

/** Never throws, whatever was thrown. */
export function describeError(thrown: unknown): ErrorDescription {
  try {
    if (!(thrown instanceof Error))
      return { name: "non_error", code: null, message: typeof thrown };
    const name = nameOf(thrown);
    const key = name === "IpcHandlerError" ? localeKeyOf(thrown) : null;
    const description = { name, code: codeOf(thrown), message: messageOf(thrown, name) };
    return key === null ? description : { ...description, key };
  } catch {
    return { name: "unknown", code: null, message: "unreadable" };
  }
}

function nameOf(error: Error): string {
  const name: unknown = error.name;
  if (typeof name !== "string") return "unknown";
  return KNOWN_ERROR_NAMES.has(name) ? name : "other";
}

function codeOf(error: Error): string | null {
  const { code } = error as { readonly code?: unknown };
  if (code === undefined || code === null) return null;
  if (typeof code === "number" && Number.isFinite(code)) return String(code);
  return typeof code === "string" && KNOWN_ERROR_CODES.has(code) ? code : "other";
}

/** The error's message where it is one of ours, told without what a process printed. */
function messageOf(error: Error, name: string): string {
  if (OUTPUT_FIELDS.some((field) => Object.hasOwn(error, field))) return "<process output>";
  if (name === "SyntaxError") return "syntax_error";
  const message: unknown = error.message;
  if (typeof message === "string" && TRUSTED_MESSAGES.has(message)) return scrubErrorText(message);
  return WITHHELD;
}

function localeKeyOf(error: Error): string | null {
  const { key } = error as { readonly key?: unknown };
  return typeof key === "string" && LOCALE_KEY.test(key) ? key : null;
}

/** A log that can also write lines below "info". */
interface LeveledLog extends EventLog {
  readonly log?: (level: "debug", event: string, fields?: LogFields) => void;
}

/** For an error that is caught and passed over: it leaves a line, and never fails itself. */
export function swallow(
  log: LeveledLog,
  event: string,
  error: unknown,
  level: "warn" | "debug" = "warn",
): void {
  try {
    const fields = { ...describeError(error) };
    if (level === "warn") log.warn(event, fields);
    else if (log.log) log.log("debug", event, fields);
    else log.info(event, fields);
  } catch {
    // The log itself failed: there is nowhere left to say so.
  }
}
