/*
 * Reads the file that can switch the Google plan off. A missing file, an absent key and a plain
 * true give an empty result; any other content gives OFF. Each OFF except the one for a plain
 * false is logged as a warning.
 */
import { readFileSync } from "node:fs";
import { isRecord } from "@app/shared/ipc/guard-kit";
import type { EventLog, LogFields } from "@app/shared/log";
import type { GoogleConfig } from "@app/shared/persisted/files/google-config";
import { errorCode, isMissing } from "../../log/error-code.ts";
import { reportUnreadable } from "../../persisted/unreadable-files.ts";

export const CONFIG_KEY = "googleSubscriptionEnabled";

const OFF: GoogleConfig = { googleSubscriptionEnabled: false };

const typeOf = (value: unknown): string =>
  value === null ? "null" : Array.isArray(value) ? "array" : typeof value;

/**
 * Whether AI runs may use a Google plan. Whoever writes this file wants to switch them off: anything
 * doubtful in it does so too.
 */
export function readGoogleConfig(file: string, log: EventLog): GoogleConfig {
  // Without a reason the file is only logged, not reported as unreadable; a key in the wrong case
  // takes this way.
  const off = (fields: LogFields, reason?: "not_json" | "shape"): GoogleConfig => {
    log.warn("config_unreadable", fields);
    if (reason) reportUnreadable(file, reason, log);
    return OFF;
  };
  let bytes: Buffer;
  try {
    bytes = readFileSync(file);
  } catch (error) {
    return isMissing(error) ? {} : off({ code: errorCode(error) }, "not_json");
  }
  let document: unknown;
  try {
    // Invalid UTF-8 throws instead of turning into replacement characters. With ignoreBOM the mark
    // stays in the text, where JSON.parse refuses it, so a file with a BOM switches off too.
    const text = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes);
    document = JSON.parse(text);
  } catch {
    return off({ code: "not_json" }, "not_json");
  }
  if (!isRecord(document)) return off({ code: "not_object" }, "shape");
  const value = document[CONFIG_KEY];
  if (Object.hasOwn(document, CONFIG_KEY) && typeof value !== "boolean")
    return off({ code: "not_boolean", key: CONFIG_KEY, type: typeOf(value) }, "shape");
  // A key that differs only in case switches off whatever its value, even true, and even beside
  // the correct key.
  const misspelt = Object.keys(document).find(
    (key) => key !== CONFIG_KEY && key.toLowerCase() === CONFIG_KEY.toLowerCase(),
  );
  if (misspelt !== undefined)
    return off({ code: "key_case", key: misspelt, type: typeOf(document[misspelt]) });
  return value === false ? OFF : {};
}
