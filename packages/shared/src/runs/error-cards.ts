/*
 * Turns the error of a run into the key of the text that explains it. The choice goes from narrow
 * to broad: first the tool's own default model being unavailable, then a card for the exact pair
 * of category and detail, and last a text for the category alone. The detail constants are both
 * the values to compare with and the keys of the card table, so the two can't drift apart.
 */
import type { ErrorCategory, ErrorEvent } from "./run-events.ts";

/** How an AI account is used. */
export const PROFILE_MODES = ["login", "subscription", "apiKey"] as const;
export type ProfileMode = (typeof PROFILE_MODES)[number];

export const MODEL_CLI_DEFAULT = "cli_default";
export const RESUME_REFUSED_DETAIL = "resume_refused";
export const AGY_PERMISSION_DETAIL = "agy_permission_denied";
export const AGY_STEP_DETAIL = "agy_step_failed";
export const PLAN_UNAVAILABLE_DETAIL = "plan_unavailable";
export const RUN_MODE_UNAVAILABLE_DETAIL = "run_mode_unavailable";
export const STALLED_DETAIL = "stalled";
export const CODEX_SANDBOX_DETAIL = "codex_sandbox";
export const AGY_CHANGED_DETAIL = "agy_changed";
export const PROFILE_DUPLICATE_DETAIL = "profile_duplicate";

/** Why a tool stopped before it could work, told from its standard error. */
export const CLI_STOP_CAUSES = ["not_git", "cli_missing", "cli_too_old"] as const;
/**
 * These are details under "cli_crashed". "cli_missing" is also an error category, and as a
 * category it has no row in the card table.
 */
export type CliStopCause = (typeof CLI_STOP_CAUSES)[number];
/**
 * Typed as a set of plain strings so that any text can be looked up without a cast.
 */
export const CLI_STOP_SET: ReadonlySet<string> = new Set(CLI_STOP_CAUSES);

export interface TextKey {
  readonly key: string;
  readonly params?: Readonly<Record<string, string>>;
}

/** Details that have a card of their own, by category. */
const CARDS: Readonly<Partial<Record<ErrorCategory, Readonly<Record<string, string>>>>> = {
  cli_crashed: {
    not_git: "errors.cli.not_git",
    cli_missing: "errors.cli.cli_missing",
    cli_too_old: "errors.cli.cli_too_old",
    [RESUME_REFUSED_DETAIL]: "errors.cli.resume_refused",
    [AGY_CHANGED_DETAIL]: "errors.cli.agy_changed",
  },
  timeout: {
    [STALLED_DETAIL]: "errors.cli.stalled",
    [CODEX_SANDBOX_DETAIL]: "errors.cli.codex_sandbox",
  },
  unknown: {
    [PROFILE_DUPLICATE_DETAIL]: "profiles.error.profile_duplicate",
    [AGY_PERMISSION_DETAIL]: "errors.agy.permission_denied",
    [AGY_STEP_DETAIL]: "errors.agy.step_failed",
    [PLAN_UNAVAILABLE_DETAIL]: "errors.plan.unavailable",
    [RUN_MODE_UNAVAILABLE_DETAIL]: "errors.runMode.unavailable",
  },
};

/**
 * The mode matters for "auth" alone: an API key gets its own text, while a login, a subscription
 * or no mode share the plain one.
 */
export function errorCategoryKey(category: ErrorCategory, mode?: ProfileMode): string {
  return category === "auth" && mode === "apiKey"
    ? "errors.category.auth_api_key"
    : `errors.category.${category}`;
}

/** The text that explains a failed run to the user. */
export function errorCardKey(
  event: Pick<ErrorEvent, "category" | "detail" | "cliModel">,
  mode?: ProfileMode,
): TextKey {
  const { category, detail, cliModel } = event;
  // Handled before the table because this text may carry a parameter, the model's name, which a
  // table of bare keys can't hold.
  if (category === "model_unavailable" && detail === MODEL_CLI_DEFAULT)
    return cliModel === undefined
      ? { key: "errors.category.model_unavailable_cli_default" }
      : {
          key: "errors.category.model_unavailable_cli_default_named",
          params: { model: cliModel },
        };
  const cards = CARDS[category];
  // A detail can be any text, so only the table's own keys count; a plain lookup of "toString"
  // would return an inherited function as the key.
  if (cards && detail !== undefined && Object.hasOwn(cards, detail)) return { key: cards[detail]! };
  return { key: errorCategoryKey(category, mode) };
}
