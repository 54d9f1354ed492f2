/*
 * Defines the events that a run of any AI tool is told in, as runtime guards from which the static
 * types are derived. Small value guards are combined into one guard per kind of event, and the
 * last table picks among these by the `type` field. A value is therefore judged by the rules of
 * its own kind only. The word lists serve both the guards and the types, so a word added to a list
 * is accepted and typed at once.
 */
import {
  anyNumber,
  anyText,
  bool,
  isRecord,
  listOf,
  literal,
  object,
  oneOf,
  str,
  tagged,
  unknownValue,
  where,
  whole,
} from "../ipc/guard-kit.ts";
import type { Guard, Guarded } from "../ipc/guard-kit.ts";

/** The AI tools, in the order in which they are always named. */
export const PROVIDERS = ["claude", "codex", "antigravity"] as const;
/**
 * Tables keyed by this type, such as the run modes and program names, stop compiling until a new
 * tool has its row.
 */
export type ProviderId = (typeof PROVIDERS)[number];

export const TOOL_KINDS = ["read", "edit", "command", "web", "other"] as const;
export type ToolKind = (typeof TOOL_KINDS)[number];

export const RATE_LIMIT_WINDOWS = [
  "five_hour",
  "seven_day",
  "daily",
  "monthly",
  "unknown",
] as const;
export type RateLimitWindow = (typeof RATE_LIMIT_WINDOWS)[number];

export const ERROR_CATEGORIES = [
  "auth",
  "account_restricted",
  "model_unavailable",
  "quota",
  "network",
  "cli_missing",
  "cli_crashed",
  "bad_output",
  "timeout",
  "interrupted",
  "unknown",
] as const;
/**
 * The error cards build a text key from the category's name, so a new category also needs a text
 * under `errors.category.`.
 */
export type ErrorCategory = (typeof ERROR_CATEGORIES)[number];

export const RUN_STATUSES = ["success", "error", "interrupted"] as const;
export type RunStatus = (typeof RUN_STATUSES)[number];

export const TODO_STATES = ["pending", "running", "done"] as const;
export type TodoState = (typeof TODO_STATES)[number];

/** Reasoning effort, in rising order. */
export const EFFORTS = ["low", "medium", "high", "xhigh", "max"] as const;
export type Effort = (typeof EFFORTS)[number];

/**
 * Both ends belong to the range; NaN and the infinities are refused.
 */
const within = (min: number, max: number): Guard<number> => {
  return (value): value is number =>
    typeof value === "number" && Number.isFinite(value) && value >= min && value <= max;
};
/**
 * Anything that `Date.parse` can read passes, so the text need not be in ISO form.
 */
const dateTime: Guard<string> = (value): value is string =>
  typeof value === "string" && !Number.isNaN(Date.parse(value));
/**
 * In seconds: five minutes or one hour, and nothing between, so 600 is refused.
 */
const cacheLifetime: Guard<300 | 3600> = (value): value is 300 | 3600 =>
  value === 300 || value === 3600;

/**
 * 0 is a real price, that of a run that cost nothing; the upper bound lets any finite amount
 * through.
 */
const pricedCost = object({ usd: within(0, Number.MAX_VALUE) });
/**
 * `unknown` can only be true: a cost is either given in `usd` or marked as not known, never "not
 * unknown".
 */
const unpricedCost = object({ unknown: literal(true) }, { model: anyText });

/**
 * The presence of `usd` decides which shape applies, so { usd: 1, unknown: true } goes to the
 * priced guard and fails there on the extra field.
 */
export type RunCost = Guarded<typeof pricedCost> | Guarded<typeof unpricedCost>;
/** A record that holds `usd` is judged as a priced cost only. */
export const isRunCost: Guard<RunCost> = (value): value is RunCost =>
  isRecord(value) && ("usd" in value ? pricedCost(value) : unpricedCost(value));

/** How much of one usage window is used, and when it starts afresh. */
export const isQuotaRead = object({}, { usedPct: within(0, 100), resetsAt: anyText });
/**
 * Both fields are optional, so a reader must cope with a window whose use or restart is not told.
 */
export type QuotaRead = Guarded<typeof isQuotaRead>;

export const isRunStartedEvent = object(
  { type: literal("run_started"), sessionId: anyText, provider: oneOf(PROVIDERS) },
  { model: anyText },
);
export const isTextDeltaEvent = object({ type: literal("text_delta"), text: anyText });
export const isToolCallEvent = object(
  { type: literal("tool_call"), kind: oneOf(TOOL_KINDS), target: anyText },
  { description: anyText },
);
export const isToolResultEvent = object({ type: literal("tool_result"), ok: bool });
/**
 * A list has 1 to 20 steps with 1 to 200 units of text each; one step or one unit more makes the
 * whole event invalid, nothing is cut to fit.
 */
export const isTodoEvent = object({
  type: literal("todo"),
  items: listOf(object({ text: str(1, 200), state: oneOf(TODO_STATES) }), 1, 20),
});
/** Reserved: accepted everywhere, made by nobody; approvals travel as events of their own. */
export const isApprovalNeededEvent = object({
  type: literal("approval_needed"),
  tool: anyText,
  target: anyText,
  risk: oneOf(["low", "medium", "high"]),
});
/**
 * The counts are not checked for sense here: -1 and 0.5 pass. `estimateCostUsd` answers null for a
 * negative count instead of pricing it.
 */
export const isUsageEvent = object(
  { type: literal("usage"), inTok: anyNumber, outTok: anyNumber, cacheTok: anyNumber },
  { costEst: anyNumber, cost: isRunCost },
);
export const isRateLimitedEvent = object(
  { type: literal("rate_limited") },
  { resetAt: anyText, window: oneOf(RATE_LIMIT_WINDOWS) },
);
/**
 * Each window is optional by itself, but the added condition wants at least one of them, so a bare
 * { type: "quota" } is refused.
 */
export const isQuotaEvent = where(
  object({ type: literal("quota") }, { fiveHour: isQuotaRead, weekly: isQuotaRead }),
  (event) => event.fiveHour !== undefined || event.weekly !== undefined,
);
/**
 * The two sizes are checked apart, not against each other: 10,000,000 used tokens in a window of
 * 1,000 pass, so a share worked out from them can exceed 100%.
 */
export const isContextEvent = object(
  { type: literal("context"), usedTok: whole(0, 10_000_000) },
  { windowTok: whole(1_000, 100_000_000), at: dateTime, cacheTtlSec: cacheLifetime },
);
export const isCompactedEvent = object({ type: literal("compacted") });
/**
 * `detail` is free text; `errorCardKey` knows some values and falls back to the category for the
 * rest. `cliModel` names the model in the text for an unavailable default.
 */
export const isErrorEvent = object(
  { type: literal("error"), category: oneOf(ERROR_CATEGORIES) },
  { detail: anyText, cliModel: anyText },
);
/**
 * `structured` may hold anything, null included, so a reader has to check its shape before use.
 */
export const isRunFinishedEvent = object(
  { type: literal("run_finished"), status: oneOf(RUN_STATUSES), sessionId: anyText },
  { structured: unknownValue },
);

export type RunStartedEvent = Guarded<typeof isRunStartedEvent>;
export type TextDeltaEvent = Guarded<typeof isTextDeltaEvent>;
export type ToolCallEvent = Guarded<typeof isToolCallEvent>;
export type ToolResultEvent = Guarded<typeof isToolResultEvent>;
export type TodoEvent = Guarded<typeof isTodoEvent>;
export type ApprovalNeededEvent = Guarded<typeof isApprovalNeededEvent>;
export type UsageEvent = Guarded<typeof isUsageEvent>;
export type RateLimitedEvent = Guarded<typeof isRateLimitedEvent>;
export type QuotaEvent = Guarded<typeof isQuotaEvent>;
export type ContextEvent = Guarded<typeof isContextEvent>;
export type CompactedEvent = Guarded<typeof isCompactedEvent>;
export type ErrorEvent = Guarded<typeof isErrorEvent>;
export type RunFinishedEvent = Guarded<typeof isRunFinishedEvent>;

/**
 * One step of an AI run, whatever the tool. `run_finished` comes exactly once and last; an `error`
 * does not end the stream.
 */
export const isRunEvent = tagged("type", {
  run_started: isRunStartedEvent,
  text_delta: isTextDeltaEvent,
  tool_call: isToolCallEvent,
  tool_result: isToolResultEvent,
  todo: isTodoEvent,
  approval_needed: isApprovalNeededEvent,
  usage: isUsageEvent,
  rate_limited: isRateLimitedEvent,
  quota: isQuotaEvent,
  context: isContextEvent,
  compacted: isCompactedEvent,
  error: isErrorEvent,
  run_finished: isRunFinishedEvent,
});
/**
 * A new kind of event needs an entry in the table above; a guard of its own is not enough to have
 * it accepted or made part of this union.
 */
export type RunEvent = Guarded<typeof isRunEvent>;
