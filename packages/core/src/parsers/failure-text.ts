import type { CliStopCause } from "@app/shared/runs/error-cards";
import type { ErrorCategory } from "@app/shared/runs/run-events";

/** A short way on within one sentence: a full stop before white space ends it. */
const ON = String.raw`(?:(?!\.\s)[^\n]){0,60}?`;
const BLOCKED = "(?:blocked|suspended|disabled|banned|restricted)";

const ACCOUNT_BLOCK = new RegExp(
  [
    String.raw`\baccount\b${ON}\b${BLOCKED}\b`,
    String.raw`\b${BLOCKED}\b${ON}\baccount\b`,
    String.raw`\b(?:must be verified|verify your account|account verification|terms of service)\b`,
  ].join("|"),
  "i",
);

const QUOTA =
  /usage limit|rate limit|rate_limit|quota|resource exhausted|resource_exhausted|too many requests|credit balance|billing_error|\b429\b/i;

const MODEL_CODE = /\bmodel_not_found\b/i;
const MODEL = new RegExp(
  [
    // A word on its own: not part of a path, a file name or a longer name.
    String.raw`(?<![./\\])\bmodel\b(?![./\\-])(?! (?:file|folder|directory|path)\b)${ON}` +
      String.raw`\b(?:not (?:supported|available|found)|does not exist)\b`,
    String.raw`\bunknown model\b`,
    String.raw`\binvalid model\b(?! (?:response|output))`,
    String.raw`\bdoes not have access to (?:the )?model\b`,
    String.raw`\bmodels/[^\s/]+ is not found for API version\b`,
    String.raw`\bissue with the selected model\b`,
  ].join("|"),
  "i",
);

const LOGIN_REJECTED = /organization has disabled[^.\n]{0,40}subscription access/i;
const AUTH =
  /not logged in|login required|log in required|signin required|sign in required|please login|please log in|please run \/login|please run \/log in|please sign in|unauthenticated|unauthorized|invalid api key|\b401\b/i;

const NETWORK =
  /network|connection reset|connection refused|timed out|enotfound|econnreset|stream disconnected|service unavailable|overloaded|at capacity|\b503\b/i;

export const isAccountBlockText = (text: string): boolean => ACCOUNT_BLOCK.test(text);
export const isLoginRejectedText = (text: string): boolean => LOGIN_REJECTED.test(text);

/** What kind of failure a tool's own words describe; the first kind that fits wins. */
export function classifyText(
  text: string,
): Extract<
  ErrorCategory,
  "account_restricted" | "quota" | "model_unavailable" | "auth" | "network" | "unknown"
> {
  if (ACCOUNT_BLOCK.test(text)) return "account_restricted";
  if (QUOTA.test(text)) return "quota";
  const network = NETWORK.test(text);
  if (MODEL_CODE.test(text) || (!network && MODEL.test(text))) return "model_unavailable";
  if (LOGIN_REJECTED.test(text) || AUTH.test(text)) return "auth";
  return network ? "network" : "unknown";
}

/** The value when it is an error code meant for machines, else null. */
export function machineCode(value: unknown): string | null {
  return typeof value === "string" && /^[a-z][a-z0-9_]{0,39}$/.test(value) ? value : null;
}

/**
 * Why a tool that ended abnormally could not work at all; null when its standard error tells of
 * something else. `started`: the run has given at least one event.
 */
export function classifyCliStop(stderr: string, started: boolean): CliStopCause | null {
  if (classifyText(stderr) !== "unknown") return null;
  const text = stderr.toLowerCase();
  if (text.includes("not inside a trusted directory") || text.includes("--skip-git-repo-check"))
    return "not_git";
  if (!started && text.includes("enoent")) return "cli_missing";
  return /unexpected argument|unknown option|unrecognized option/.test(text) ? "cli_too_old" : null;
}
