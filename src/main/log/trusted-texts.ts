/*
 * Holds the closed lists that decide which error names, codes and messages may appear in the log
 * as they are. describeError looks each value up by exact match: an unlisted name or code becomes
 * "other", and an unlisted message is withheld. The sets are built once when the module loads,
 * partly from the platform's own tables.
 */
import dns from "node:dns";
import os from "node:os";
import { IPC_ERROR_CODES } from "@app/shared/ipc/errors";

/** The system's own error classes. */
const OWN_ERROR_NAMES = [
  "BrandLoadError",
  "GitError",
  "IpcHandlerError",
  "BufferCallError",
  "MediaHostError",
  "CommandError",
  "MergeStepError",
  "ArgsError",
  "AdapterRefusal",
  "ProfileError",
  "TaskError",
] as const;

/**
 * A new error class needs its name here, or it is logged as "other". IpcHandlerError and
 * SyntaxError must stay: describeError compares the looked-up name with them to add the locale key
 * and to replace the parser's text.
 */
export const KNOWN_ERROR_NAMES: ReadonlySet<string> = new Set([
  "Error",
  "TypeError",
  "RangeError",
  "SyntaxError",
  "ReferenceError",
  "EvalError",
  "URIError",
  "AggregateError",
  "AbortError",
  "TimeoutError",
  "SystemError",
  ...OWN_ERROR_NAMES,
]);

/** Codes of the network, stream and certificate layers, which no table of the platform lists. */
const FIXED_ERROR_CODES = [
  "EAI_AGAIN",
  "EAI_FAIL",
  "ERR_INVALID_ARG_TYPE",
  "ERR_INVALID_ARG_VALUE",
  "ERR_INVALID_URL",
  "ERR_OUT_OF_RANGE",
  "ERR_FS_FILE_TOO_LARGE",
  "ERR_STREAM_PREMATURE_CLOSE",
  "ERR_STREAM_DESTROYED",
  "ERR_CHILD_PROCESS_STDIO_MAXBUFFER",
  "ERR_SOCKET_CONNECTION_TIMEOUT",
  "ERR_TLS_CERT_ALTNAME_INVALID",
  "UND_ERR_CONNECT_TIMEOUT",
  "UND_ERR_HEADERS_TIMEOUT",
  "UND_ERR_BODY_TIMEOUT",
  "UND_ERR_SOCKET",
  "UND_ERR_CLOSED",
  "UND_ERR_ABORTED",
  "UND_ERR_RESPONSE_STATUS_CODE",
  "UND_ERR_REQ_CONTENT_LENGTH_MISMATCH",
  "UND_ERR_RES_CONTENT_LENGTH_MISMATCH",
  "CERT_HAS_EXPIRED",
  "UNABLE_TO_VERIFY_LEAF_SIGNATURE",
  "UNABLE_TO_GET_ISSUER_CERT_LOCALLY",
  "SELF_SIGNED_CERT_IN_CHAIN",
  "DEPTH_ZERO_SELF_SIGNED_CERT",
] as const;

/**
 * The dns module exports its error codes as strings among its functions, for example NOTFOUND as
 * "ENOTFOUND"; the filter keeps just those strings.
 */
const resolverCodes = Object.values<unknown>({ ...dns }).filter(
  (value) => typeof value === "string" && value.startsWith("E"),
) as readonly string[];

/**
 * The errno names, such as ENOENT, come from the running system, so the set can differ between
 * platforms.
 */
export const KNOWN_ERROR_CODES: ReadonlySet<string> = new Set([
  ...Object.keys(os.constants.errno),
  ...resolverCodes,
  ...FIXED_ERROR_CODES,
]);

/** Fixed texts of the HTTP client and of operations that were broken off. */
const KNOWN_MESSAGES = [
  "fetch failed",
  "terminated",
  "This operation was aborted",
  "The operation was aborted due to timeout",
  "The user aborted a request.",
] as const;

/** What the main process throws as a plain error's message. One that is not listed is withheld. */
const INTERNAL_MESSAGES = [
  "brand_ambiguous",
  "brand_missing",
  "capture_load_failed",
  "capture_timeout",
  "crashed",
  "env_file_would_be_committed",
  "git_missing",
  "json_unreadable",
  "login_checks_failed",
  "no_free_port",
  "open_path_failed",
  "preset_bad_command",
  "preset_unsafe_flag",
  "project_commits",
  "project_outside_workspace",
  "project_unborn",
  "scenario_invalid",
  "scenario_write_outside_folder",
  "scenario_write_outside_project",
  "screenshot_file",
  "screenshot_link",
  "screenshot_not_png",
  "screenshot_outside",
  "screenshot_path",
  "template_content_invalid",
  "template_list_invalid",
  "timeout",
  "wake_provider_invalid",
] as const;

/**
 * The whole message must match: "timeout" passes, but "timeout after 5 s" would be withheld. Texts
 * with variable parts therefore can't be listed.
 */
export const TRUSTED_MESSAGES: ReadonlySet<string> = new Set([
  ...IPC_ERROR_CODES,
  ...KNOWN_MESSAGES,
  ...INTERNAL_MESSAGES,
]);
