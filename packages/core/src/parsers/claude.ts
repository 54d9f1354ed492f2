import { countOf, isWholeBetween, listOf, recordOf, textOf } from "@app/shared/foreign-json";
import type { JsonRecord } from "@app/shared/foreign-json";
import { cutUnits } from "@app/shared/text-length";
import { isRecord } from "@app/shared/ipc/guard-kit";
import type {
  ContextEvent,
  QuotaRead,
  RateLimitWindow,
  RunEvent,
  TodoState,
  ToolKind,
} from "@app/shared/runs/run-events";
import {
  classifyText,
  isAccountBlockText,
  isLoginRejectedText,
  machineCode,
} from "./failure-text.ts";
import { RunState, modelField, readLine } from "./run-parser.ts";
import type { ParserOptions, RunParser } from "./run-parser.ts";
import {
  commandDescription,
  commandTarget,
  liesIn,
  relativeTarget,
  urlHost,
} from "./tool-target.ts";

const TOOL_KINDS: ReadonlyMap<string, ToolKind> = new Map([
  ...["Read", "Grep", "Glob", "LS", "NotebookRead"].map((name) => [name, "read"] as const),
  ...["Write", "Edit", "MultiEdit", "NotebookEdit"].map((name) => [name, "edit"] as const),
  ...["Bash", "PowerShell"].map((name) => [name, "command"] as const),
  ...["WebFetch", "WebSearch"].map((name) => [name, "web"] as const),
]);
/**
 * Neither the calls of these tools nor their results become events.
 */
const SILENT_TOOLS = new Set(["StructuredOutput", "ToolSearch", "TaskGet", "TaskList"]);
/** The "model" of the answers that the tool writes itself, to tell of a failure. */
const SYNTHETIC = "<synthetic>";

const TODO_ITEMS_MAX = 20;
const TODO_TEXT_MAX = 200;
const TODO_STATES: Readonly<Record<string, TodoState>> = {
  pending: "pending",
  in_progress: "running",
  completed: "done",
};

/**
 * `key` is the number by which an update finds the item; it is not part of the events.
 */
interface TodoItem {
  key: string;
  text: string;
  state: TodoState;
}

/**
 * Trimmed again after the cut, which may fall right behind a space.
 */
const todoText = (value: unknown): string =>
  cutUnits(textOf(value).replace(/\s+/g, " ").trim(), TODO_TEXT_MAX).trim();
const todoState = (status: unknown): TodoState => TODO_STATES[textOf(status)] ?? "pending";
/** An id told as a text or as a number. */
const idText = (value: unknown): string => (typeof value === "number" ? `${value}` : textOf(value));

/** The AI's to-do list, written whole or item by item. */
class TodoList {
  #items: TodoItem[] = [];
  /**
   * Counts creations and does not go down on deletion, so provisional keys from it do not repeat
   * among created items.
   */
  #created = 0;
  /** Items whose number the tool has not told yet, by tool call. */
  readonly #unnumbered = new Map<string, TodoItem>();

  /**
   * Copies text and state, so that a later `update`, which changes items in place, does not alter
   * an event already handed out.
   */
  #event(): readonly RunEvent[] {
    if (this.#items.length === 0) return [];
    return [{ type: "todo", items: this.#items.map(({ text, state }) => ({ text, state })) }];
  }

  /**
   * Replaces the whole list. Unusable entries are dropped before the cut to 20, so they take no
   * place from good ones, and keys are the positions from 1 among those kept.
   */
  write(input: JsonRecord): readonly RunEvent[] {
    this.#items = listOf(input.todos)
      .filter(isRecord)
      .map(({ content, status }) => ({ text: todoText(content), status }))
      .filter(({ text, status }) => text && Object.hasOwn(TODO_STATES, textOf(status)))
      .slice(0, TODO_ITEMS_MAX)
      .map(({ text, status }, at) => ({ key: `${at + 1}`, text, state: todoState(status) }));
    return this.#event();
  }

  create(input: JsonRecord, callId: string): readonly RunEvent[] {
    const text = todoText(input.subject);
    if (!text || this.#items.length >= TODO_ITEMS_MAX) return [];
    this.#created += 1;
    const item: TodoItem = { key: `${this.#created}`, text, state: "pending" };
    this.#items.push(item);
    // The map holds the same object as the list; giving it a key in `number` therefore renumbers
    // the listed item.
    this.#unnumbered.set(callId, item);
    return this.#event();
  }

  /**
   * Gives no event for an unknown id or when nothing changes. A missing status or an empty subject
   * keeps the old value.
   */
  update(input: JsonRecord): readonly RunEvent[] {
    const key = idText(input.taskId);
    const item = this.#items.find((one) => one.key === key);
    if (!item) return [];
    if (input.status === "deleted") {
      this.#items = this.#items.filter((one) => one !== item);
      return this.#event();
    }
    const state = typeof input.status === "string" ? todoState(input.status) : item.state;
    const text = todoText(input.subject) || item.text;
    if (state === item.state && text === item.text) return [];
    Object.assign(item, { state, text });
    return this.#event();
  }

  /** The result of a creation tells the number under which the item is changed later. */
  number(callId: string, result: JsonRecord, part: JsonRecord): void {
    const item = this.#unnumbered.get(callId);
    if (!item) return;
    // Taken out at the first result, so a repeated result for the same call cannot renumber the
    // item.
    this.#unnumbered.delete(callId);
    const told = idText(recordOf(recordOf(result.tool_use_result).task).id);
    const text =
      typeof part.content === "string"
        ? part.content
        : listOf(part.content)
            .map((piece) => textOf(recordOf(piece).text))
            .join(" ");
    // The structured id wins over the text, where `Task #7 created` gives `7`. With neither, the
    // provisional key stays.
    const key = told || /^Task #(\d+) created/.exec(text)?.[1];
    if (key) item.key = key;
  }
}

/**
 * Takes seconds, while `Date` wants milliseconds. The check comes before `toISOString`, which
 * throws on an invalid date.
 */
const isoTime = (seconds: unknown): string | null => {
  if (typeof seconds !== "number") return null;
  const time = new Date(seconds * 1000);
  return Number.isNaN(time.getTime()) ? null : time.toISOString();
};

function quotaRead(entry: JsonRecord): QuotaRead | null {
  const { utilization } = entry;
  // A share from 0 to 1 becomes a percentage with one decimal: 0.1234 gives 123.4, plus 0.5 and
  // floored 123, so 12.3. Values outside the range are left out, not clamped.
  const usedPct =
    typeof utilization === "number" && utilization >= 0 && utilization <= 1
      ? Math.floor(utilization * 1000 + 0.5) / 10
      : null;
  const resetsAt = isoTime(entry.resetsAt);
  if (usedPct === null && resetsAt === null) return null;
  return { ...(usedPct !== null && { usedPct }), ...(resetsAt !== null && { resetsAt }) };
}

/**
 * All types that begin with `seven_day` fall into one weekly window.
 */
function limitWindow(type: unknown): RateLimitWindow {
  if (type === "five_hour") return "five_hour";
  return textOf(type).startsWith("seven_day") ? "seven_day" : "unknown";
}

function rateLimit(record: JsonRecord): readonly RunEvent[] {
  const info = recordOf(record.rate_limit_info);
  const window = limitWindow(info.rateLimitType);
  const events: RunEvent[] = [];
  if (!textOf(info.status).startsWith("allowed")) {
    const resetAt = isoTime(info.resetsAt);
    events.push({ type: "rate_limited", window, ...(resetAt !== null && { resetAt }) });
  }
  // Some accounts are told both windows, others only the one that counts.
  const windows = isRecord(info.unifiedWindows)
    ? info.unifiedWindows
    : { [window]: { utilization: info.utilization, resetsAt: info.resetsAt } };
  // When a single window was told and its type is `unknown`, neither lookup finds it and no quota
  // event follows.
  const fiveHour = quotaRead(recordOf(windows.five_hour));
  const weekly = quotaRead(recordOf(windows.seven_day));
  if (fiveHour || weekly)
    events.push({ type: "quota", ...(fiveHour && { fiveHour }), ...(weekly && { weekly }) });
  return events;
}

/** What this run used: the totals of a resumed conversation would count its past again. */
function usageEvent(record: JsonRecord): RunEvent {
  const since = record.model_usage_since_last_result;
  // Without the per-run figures, the record's own totals are used, and the cost is left out unless
  // it is a number.
  if (!isRecord(since)) {
    const usage = recordOf(record.usage);
    const cost = record.total_cost_usd;
    return {
      type: "usage",
      inTok: countOf(usage.input_tokens),
      outTok: countOf(usage.output_tokens),
      cacheTok: countOf(usage.cache_read_input_tokens) + countOf(usage.cache_creation_input_tokens),
      ...(typeof cost === "number" && { costEst: cost }),
    };
  }
  const models = Object.values(since).map(recordOf);
  // Adds the given keys over all models: two models with 100 and 50 `inputTokens` give 150.
  const sum = (...keys: readonly string[]): number =>
    models.reduce((total, model) => keys.reduce((all, key) => all + countOf(model[key]), total), 0);
  return {
    type: "usage",
    inTok: sum("inputTokens"),
    outTok: sum("outputTokens"),
    cacheTok: sum("cacheReadInputTokens", "cacheCreationInputTokens"),
    costEst: sum("costUSD"),
  };
}

/** Reads the stream JSON of Claude Code. */
export function createParser(options?: ParserOptions): RunParser {
  const state = new RunState();
  const todo = new TodoList();
  // Ids of calls that gave no `tool_call`; their results must not appear either.
  const quietCalls = new Set<string>();
  // Message ids already counted, because several records can carry the same message with its
  // usage.
  const measured = new Set<string>();
  let started = false;
  let backgrounded = false;
  // The latest result of a run with background work, waiting for `end`.
  let held: { readonly status: "success" | "error"; readonly structured?: unknown } | null = null;
  // The code from the latest assistant record of the main conversation; `result` uses it to
  // classify a failure.
  let errorCode: string | null = null;
  let hourCache = false;
  let shortCache = false;
  // The last measurement, kept because the size of the window becomes known with the result.
  let context: ContextEvent | null = null;
  let contextModel = "";

  const system = (record: JsonRecord): readonly RunEvent[] => {
    if (record.subtype === "task_started" && record.is_backgrounded === true) backgrounded = true;
    if (record.subtype === "compact_boundary") return [{ type: "compacted" }];
    // A repeated `init` is ignored, so the run starts once and keeps its first session id and
    // folder.
    if (record.subtype !== "init" || started) return [];
    started = true;
    state.sessionId = textOf(record.session_id);
    state.cwd = textOf(record.cwd);
    const { sessionId } = state;
    return [{ type: "run_started", sessionId, provider: "claude", ...modelField(record.model) }];
  };

  const measure = (record: JsonRecord, message: JsonRecord): readonly RunEvent[] => {
    const { usage } = message;
    if (!isRecord(usage) || message.model === SYNTHETIC) return [];
    const id = textOf(message.id);
    if (id && measured.has(id)) return [];
    if (id) measured.add(id);
    const written = countOf(usage.cache_creation_input_tokens);
    const creation = usage.cache_creation;
    // Both flags stay set once seen, so a later message that writes nothing to the cache does not
    // lose the lifetime.
    hourCache ||= countOf(recordOf(creation).ephemeral_1h_input_tokens) > 0;
    // Without a breakdown by lifetime, any written cache tokens count as the short kind.
    shortCache ||= isRecord(creation)
      ? countOf(creation.ephemeral_5m_input_tokens) > 0
      : written > 0;
    // Cached input fills the context too: 10 new, 2,000 read and 500 written tokens make 2,510.
    const usedTok = countOf(usage.input_tokens) + countOf(usage.cache_read_input_tokens) + written;
    if (!isWholeBetween(usedTok, 1, 10_000_000)) return []; // 0 is an answer that nobody counted
    const at = textOf(record.timestamp);
    // A time that does not parse is left out. If both lifetimes were seen, the hour wins over the
    // five minutes.
    context = {
      type: "context",
      usedTok,
      ...(!Number.isNaN(Date.parse(at)) && { at }),
      ...(hourCache ? { cacheTtlSec: 3600 } : shortCache ? { cacheTtlSec: 300 } : {}),
    };
    contextModel = textOf(message.model);
    return [context];
  };

  /** In plan mode the AI first writes its plan into the account's folder: nothing of the project changes. */
  const isPlanFile = (path: string): boolean =>
    options?.home !== undefined && liesIn(path, `${options.home}/plans`);

  const toolCall = (part: JsonRecord): readonly RunEvent[] => {
    const name = textOf(part.name);
    const id = textOf(part.id);
    const input = recordOf(part.input);
    // Marks the call before returning, so that `user` later finds its id and passes over the
    // result.
    const quiet = (events: readonly RunEvent[]): readonly RunEvent[] => {
      quietCalls.add(id);
      return events;
    };
    if (SILENT_TOOLS.has(name)) return quiet([]);
    // The to-do tools must come before the lookup of kinds, which would report them as `other`.
    if (name === "TodoWrite") return quiet(todo.write(input));
    if (name === "TaskCreate") return quiet(todo.create(input, id));
    if (name === "TaskUpdate") return quiet(todo.update(input));
    const kind = TOOL_KINDS.get(name) ?? "other";
    switch (kind) {
      case "command": {
        const description = commandDescription(input.description);
        const target = commandTarget(textOf(input.command));
        return [{ type: "tool_call", kind, target, ...(description && { description }) }];
      }
      case "web": {
        const target = name === "WebSearch" ? "search" : urlHost(textOf(input.url));
        return [{ type: "tool_call", kind, target }];
      }
      case "other":
        return [{ type: "tool_call", kind, target: name }];
      case "read":
      case "edit": {
        // The first string in this order is the target; a search without a path thus shows its
        // pattern.
        const path = [input.file_path, input.notebook_path, input.path, input.pattern].find(
          (value) => typeof value === "string",
        );
        // Reading a plan is still reported; just the edit is kept quiet.
        if (kind === "edit" && isPlanFile(textOf(path))) return quiet([]);
        return [{ type: "tool_call", kind, target: relativeTarget(textOf(path), state.cwd) }];
      }
    }
  };

  const assistant = (record: JsonRecord): readonly RunEvent[] => {
    if (textOf(record.parent_tool_use_id)) return []; // a helper's own conversation
    // Overwritten with each such record, so an error that a later answer got past does not colour
    // the final result.
    errorCode = machineCode(record.error);
    const message = recordOf(record.message);
    // The measurement goes ahead of the text and tool calls of the same message.
    const events = [...measure(record, message)];
    for (const part of listOf(message.content)) {
      if (!isRecord(part)) continue;
      if (part.type === "tool_use") events.push(...toolCall(part));
      if (part.type !== "text") continue;
      const text = textOf(part.text);
      // Both conditions are needed: an ordinary answer that happens to speak of a failed login
      // must still be shown.
      const refusedLogin =
        record.is_api_error_message === true &&
        (isLoginRejectedText(text) || text.startsWith("Failed to authenticate"));
      if (text && !refusedLogin) events.push({ type: "text_delta", text });
    }
    return events;
  };

  const user = (record: JsonRecord): readonly RunEvent[] => {
    if (textOf(record.parent_tool_use_id)) return [];
    const events: RunEvent[] = [];
    for (const part of listOf(recordOf(record.message).content)) {
      if (!isRecord(part) || part.type !== "tool_result") continue;
      const id = textOf(part.tool_use_id);
      // Has to run before the quiet check, since `TaskCreate` calls are quiet and their result
      // carries the item's number.
      todo.number(id, record, part);
      if (!quietCalls.has(id)) events.push({ type: "tool_result", ok: part.is_error !== true });
    }
    return events;
  };

  /** Once something runs in the background, a result is only the latest one. */
  const conclude = (status: "success" | "error", structured?: unknown): readonly RunEvent[] => {
    if (!backgrounded) return [state.finish(status, structured)];
    // A later result replaces the one held before; `end` turns the last into the finish event.
    held = { status, structured };
    return [];
  };

  const result = (record: JsonRecord): readonly RunEvent[] => {
    state.sessionId ||= textOf(record.session_id);
    const events: RunEvent[] = [];
    // The last context is told again with the window's size, if the result lists the model that
    // was measured and the size is plausible. `hasOwn` keeps inherited names such as `constructor`
    // from counting as models.
    const usage = recordOf(record.modelUsage);
    const window = Object.hasOwn(usage, contextModel)
      ? recordOf(usage[contextModel]).contextWindow
      : null;
    if (context && isWholeBetween(window, 1_000, 100_000_000))
      events.push({ ...context, windowTok: window });
    events.push(usageEvent(record));
    // Both signs must agree: a `success` record flagged as an error goes down the failure path.
    if (record.subtype === "success" && record.is_error !== true)
      return [...events, ...conclude("success", record.structured_output)];
    const text = textOf(record.result);
    // The code alone settles `auth`, unless the text tells of a blocked account; then code and
    // text are classified together.
    const category =
      errorCode === "authentication_failed" && !isAccountBlockText(text)
        ? "auth"
        : classifyText(errorCode ? `${errorCode} ${text}` : text);
    const detail = textOf(record.subtype) || "result_error";
    return [...events, state.error(category, detail), ...conclude("error")];
  };

  const handlers = {
    system,
    assistant,
    user,
    rate_limit_event: rateLimit,
    result,
    // A known type that gives no events; text is taken from the assistant records.
    stream_event: () => [],
  };
  return {
    push: (line) => readLine(state, line, "type", handlers),
    // A held result counts as the outcome whatever the exit code is, because it was already
    // complete.
    end: (exitCode) =>
      held && !state.finished
        ? [state.finish(held.status, held.structured)]
        : state.endWithoutResult(exitCode),
    // Lets the caller see that a result has arrived although no finish event was given yet.
    holdsResult: () => held !== null && !state.finished,
  };
}
