/*
 * Turns the JSON lines of `codex exec` into run events, and reads the end of a limit out of a
 * failure's wording. `push` gives a line to `readLine`, which picks the handler by the record's
 * `type`; the handlers first look for a refused key. They share one `RunState` and three closure
 * variables, so a parser serves a single run and needs its lines in order: `turn.completed` parses
 * the agent message that came last. Once a handler has finished the run, later lines give nothing,
 * and `end` adds closing events only if none has.
 */
import { countOf, listOf, recordOf, textOf } from "@app/shared/foreign-json";
import type { JsonRecord } from "@app/shared/foreign-json";
import { isRecord } from "@app/shared/ipc/guard-kit";
import type { RunEvent } from "@app/shared/runs/run-events";
import { classifyText } from "./failure-text.ts";
import { RunState, readLine } from "./run-parser.ts";
import type { ParserOptions, RunParser } from "./run-parser.ts";
import { commandTarget, relativeTarget, withoutShell } from "./tool-target.ts";

const MONTHS = "jan feb mar apr may jun jul aug sep oct nov dec".split(" ");
/**
 * Month, day and year sit in one optional group, so they are either all found or all undefined.
 */
const RESET_TIME =
  /try again at (?:([a-z]{3,})\.? (\d{1,2})(?:st|nd|rd|th)?, (\d{4}) )?(\d{1,2}):(\d{2}) ?([ap]m)\b/i;

/**
 * When a Codex limit ends, in the computer's own time. A time without a date is its next occurrence.
 */
export function parseResetAt(text: string, now: number = Date.now()): string | null {
  const found = RESET_TIME.exec(text);
  if (!found) return null;
  const [, monthName, day, year, hourText, minuteText, half] = found;
  const clock = Number(hourText);
  const minute = Number(minuteText);
  // The pattern lets any two digits through, so "13:05 am" is refused here.
  if (clock < 1 || clock > 12 || minute > 59) return null;
  // Twelve counts as zero before the half day is added: 12:30 am becomes hour 0, and 12:30 pm hour
  // 12.
  const hour = (clock % 12) + (half!.toLowerCase() === "pm" ? 12 : 0);
  if (monthName === undefined) {
    const today = new Date(now);
    // At 12:00:05, "12:00 PM" is five seconds past and stays today, while "3:19 AM" moves to
    // tomorrow.
    today.setHours(hour, minute, 0, 0);
    // The seconds are left out: a limit that ends within this minute is no day away.
    if (today.getTime() + 60_000 <= now) today.setDate(today.getDate() + 1);
    return today.toISOString();
  }
  // Three letters settle the month: "Sep" and "September" both give 8, as `Date` counts from 0.
  const month = MONTHS.indexOf(monthName.slice(0, 3).toLowerCase());
  if (month < 0) return null;
  const at = new Date(Number(year), month, Number(day), hour, minute);
  // A day or an hour that does not exist is moved on to one that does.
  const asWritten =
    at.getMonth() === month &&
    at.getDate() === Number(day) &&
    at.getHours() === hour &&
    at.getMinutes() === minute;
  return asWritten ? at.toISOString() : null;
}

/**
 * Only an item of type "error" is searched, so an agent message that merely mentions the code
 * doesn't end the run.
 */
const isInvalidKey = ({ message, error, item }: JsonRecord): boolean =>
  [
    message,
    recordOf(error).message,
    recordOf(item).type === "error" && recordOf(item).message,
  ].some((text) => textOf(text).includes("invalid_api_key"));

/** Reads the JSON events of `codex exec`. */
export function createParser(options: ParserOptions): RunParser {
  const state = new RunState();
  state.cwd = options.cwd;
  let lastMessage = "";
  let lastFailure: string | null = null;
  let resetTold = false;

  const item = (record: JsonRecord): readonly RunEvent[] => {
    const done = recordOf(record.item);
    switch (done.type) {
      case "agent_message":
        lastMessage = textOf(done.text);
        return lastMessage ? [{ type: "text_delta", text: lastMessage }] : [];
      case "command_execution": {
        // The call and its result are both told from the completed item, because `item.started`
        // gives no events. A missing exit code counts as failed.
        const target = commandTarget(withoutShell(textOf(done.command)));
        return [
          { type: "tool_call", kind: "command", target },
          { type: "tool_result", ok: done.exit_code === 0 },
        ];
      }
      case "file_change": {
        const path = textOf(recordOf(listOf(done.changes).find(isRecord)).path);
        return [
          { type: "tool_call", kind: "edit", target: relativeTarget(path, state.cwd) },
          { type: "tool_result", ok: done.status === "completed" },
        ];
      }
      case "web_search":
        return [{ type: "tool_call", kind: "web", target: "search" }];
      default:
        return [];
    }
  };

  // The counts are the whole thread's. They say nothing about how full the model's context is: one
  // run makes many requests. That figure comes from the tool's own log.
  const turnCompleted = (record: JsonRecord): readonly RunEvent[] => {
    const usage = recordOf(record.usage);
    const before = options.spentBefore;
    // The counts go on from earlier runs of the thread, so what was spent before is taken off,
    // never below zero. Without `spentBefore` the whole count is this run's.
    const own = (name: string, spent = 0): number => Math.max(0, countOf(usage[name]) - spent);
    const cached = own("cached_input_tokens", before?.cachedInput);
    const used: RunEvent = {
      type: "usage",
      inTok: Math.max(0, own("input_tokens", before?.input) - cached),
      outTok: own("output_tokens", before?.output),
      cacheTok: cached + own("cache_write_input_tokens", before?.cacheWrite),
    };
    if (!options.structuredOutput) return [used, state.finish("success")];
    try {
      // The parse runs before `finish` is called, so a message that isn't JSON, an empty one
      // included, reaches the catch with the run still open.
      return [used, state.finish("success", JSON.parse(lastMessage))];
    } catch {
      return [used, state.error("bad_output", "structured_output"), state.finish("error")];
    }
  };

  const failure = (message: string, detail: string): readonly RunEvent[] => {
    if (message.startsWith("Reconnecting...")) return []; // it goes on by itself
    // The same failure can come as `error` and again as `turn.failed`; only a text equal to the
    // last one is dropped.
    const repeated = message === lastFailure;
    lastFailure = message;
    if (repeated) return [];
    const category = classifyText(message);
    const resetAt = category === "quota" ? parseResetAt(message, options.now?.()) : null;
    if (resetAt === null) return [state.error(category, detail)];
    // This event isn't made by `state.error`, so the flag is set by hand. Otherwise `end` would
    // add a "cli_crashed" or "no_result" error.
    state.errorEmitted = true;
    if (resetTold) return [];
    resetTold = true;
    return [{ type: "rate_limited", resetAt, window: "unknown" }];
  };

  /** A refused key won't get better by waiting for the tool to give up. */
  const unlessInvalidKey =
    (handle: (record: JsonRecord) => readonly RunEvent[]) =>
    (record: JsonRecord): readonly RunEvent[] =>
      isInvalidKey(record)
        ? [state.error("auth", "invalid_api_key"), state.finish("error")]
        : handle(record);

  // These kinds must stay in the table although they give no events: `readLine` counts an unknown
  // kind as skipped, and the 21st skip is told as an error.
  const nothing = unlessInvalidKey(() => []);
  const handlers = {
    "thread.started": unlessInvalidKey((record) => {
      state.sessionId = textOf(record.thread_id);
      return [{ type: "run_started", sessionId: state.sessionId, provider: "codex" }];
    }),
    "turn.started": nothing,
    "item.started": nothing,
    "item.updated": nothing,
    "item.completed": unlessInvalidKey(item),
    "turn.completed": unlessInvalidKey(turnCompleted),
    "turn.failed": unlessInvalidKey((record) =>
      failure(textOf(recordOf(record.error).message), "turn_failed"),
    ),
    error: unlessInvalidKey((record) => failure(textOf(record.message), "stream_error")),
  };
  return {
    push: (line) => readLine(state, line, "type", handlers),
    end: (exitCode) => state.endWithoutResult(exitCode),
  };
}
