/*
 * Turns the JSON lines of an Antigravity run into run events. `readLine` hands a record to one of
 * three handlers: the first opens the run, the second reports text, compaction and tool calls, the
 * third reports usage and finishes. A failing tool is not reported when it happens; two flags
 * remember it, and the final result decides whether it matters. If the output stops without a
 * result, the exit code and standard error explain the end.
 */
import { countOf, recordOf, textOf } from "@app/shared/foreign-json";
import type { JsonRecord } from "@app/shared/foreign-json";
import { isRecord } from "@app/shared/ipc/guard-kit";
import { AGY_PERMISSION_DETAIL, AGY_STEP_DETAIL } from "@app/shared/runs/error-cards";
import type { ErrorEvent, RunEvent, ToolKind } from "@app/shared/runs/run-events";
import { classifyText, isAccountBlockText } from "./failure-text.ts";
import { RunState, modelField, readLine } from "./run-parser.ts";
import type { ParserOptions, RunParser } from "./run-parser.ts";
import { commandTarget, relativeTarget, urlHost } from "./tool-target.ts";

const READ = "view_file read_file list_dir grep_search find_by_name codebase_search".split(" ");
const EDIT = "write_file write_to_file replace_file_content multi_replace_file_content".split(" ");
const WEB = ["read_url_content", "search_web"];

function toolKind(name: string): ToolKind {
  if (name === "run_command") return "command";
  if (READ.includes(name)) return "read";
  if (EDIT.includes(name)) return "edit";
  return WEB.includes(name) || name.startsWith("browser_") ? "web" : "other";
}

/**
 * Falls back to the tool's name when a web call yields no host or no path parameter is a string,
 * so the event still says what was called.
 */
function toolTarget(kind: ToolKind, name: string, input: JsonRecord, cwd?: string): string {
  if (kind === "command") return commandTarget(textOf(input.CommandLine));
  if (kind === "web") return urlHost(textOf(input.Url)) || name;
  const paths = [
    input.Path,
    input.AbsolutePath,
    input.TargetFile,
    input.DirectoryPath,
    input.SearchPath,
  ];
  // The order of the list decides when several parameters are given: `Path` wins over
  // `SearchPath`.
  const path = paths.find((value) => typeof value === "string");
  return path === undefined ? name : relativeTarget(path, cwd);
}

/** The refusal stands at the start: a file that merely bears such a name is none. */
const isRefusal = (error: unknown): boolean =>
  /^\s*permission check failed for command\b/i.test(
    isRecord(error) ? textOf(error.message) : textOf(error),
  );

export const AGY_ERROR_LINE = "AGY_ERROR: ";

/** The failure that Antigravity tells on standard error, or null. */
export function stderrError(stderr: string, state: RunState): ErrorEvent | null {
  const line = stderr.split(/\r?\n/).find((one) => one.startsWith(AGY_ERROR_LINE));
  // Without such a line the whole text is searched for an account block; null means that standard
  // error explained nothing.
  if (line === undefined)
    return isAccountBlockText(stderr) ? state.error("account_restricted", "signin_blocked") : null;
  let payload: unknown;
  try {
    payload = JSON.parse(line.slice(AGY_ERROR_LINE.length));
  } catch {
    return state.error("unknown", "agy_error_unparsed");
  }
  const { code, status, reason, message } = recordOf(payload);
  // A numeric code such as 429 is written out, so that it takes part in the classification like
  // the words do.
  const words = [code, status, reason, message].map((part) =>
    typeof part === "number" ? `${part}` : textOf(part),
  );
  return state.error(classifyText(words.join(" ")), "agy_error");
}

/** Reads the JSON lines of Antigravity. */
export function createParser(_options?: ParserOptions): RunParser {
  const state = new RunState();
  let toolFailed = false;
  let toolDenied = false;

  const init = (record: JsonRecord): readonly RunEvent[] => {
    const { cwd, model } = recordOf(record.init);
    state.sessionId = textOf(record.conversation_id);
    state.cwd = textOf(cwd);
    const { sessionId } = state;
    return [{ type: "run_started", sessionId, provider: "antigravity", ...modelField(model) }];
  };

  const step = (record: JsonRecord): readonly RunEvent[] => {
    const update = recordOf(record.step_update);
    if (update.step_type === "checkpoint")
      return update.state === "DONE" ? [{ type: "compacted" }] : [];
    if (update.step_type === "agent_response") {
      const text = textOf(update.text_delta);
      return text ? [{ type: "text_delta", text }] : [];
    }
    const name = textOf(update.tool_name);
    if (update.step_type !== "tool" || name === "finish") return [];
    const info = recordOf(update.tool_info);
    // The flags stay set for the rest of the run, since a later step that succeeds does not undo
    // the failure. The refusal may stand on the update or inside its tool info.
    if (update.state === "ERROR") {
      toolFailed = true;
      toolDenied ||= isRefusal(update.error) || isRefusal(info.error);
    }
    // The call is reported while it is active; updates in other states would tell of the same call
    // again.
    if (update.state !== "ACTIVE") return [];
    const kind = toolKind(name);
    const target = toolTarget(kind, name, recordOf(info.parameters), state.cwd);
    return [{ type: "tool_call", kind, target }];
  };

  const result = (record: JsonRecord): readonly RunEvent[] => {
    if (!isRecord(record.result)) return state.skip();
    const told = record.result;
    // The id from the start of the run is kept; the result fills it in when there was none.
    state.sessionId ||= textOf(told.conversation_id);
    const tokens = recordOf(told.usage);
    const cacheTok = countOf(tokens.cache_read_tokens);
    // The input count includes cached tokens, so they are taken off: 1,000 input with 800 from the
    // cache gives `inTok` 200. The floor of 0 covers a cache count larger than the input.
    const usage: RunEvent = {
      type: "usage",
      inTok: Math.max(0, countOf(tokens.input_tokens) - cacheTok),
      outTok: countOf(tokens.output_tokens),
      cacheTok,
    };
    const structured = told.structured_output;
    const denied = () => state.error("unknown", AGY_PERMISSION_DETAIL);
    const status = textOf(told.status);
    // Usage is reported for failed runs too. A refused permission explains more than the bare
    // status, so it takes precedence; an empty status becomes `status_missing`.
    if (status !== "SUCCESS") {
      const detail = `status_${status.toLowerCase() || "missing"}`;
      return [usage, toolDenied ? denied() : state.error("unknown", detail), state.finish("error")];
    }
    // Success after a failed tool counts as an error when there is neither a response nor
    // structured output to show for it.
    if (toolFailed && !textOf(told.response) && structured === undefined) {
      const error = toolDenied ? denied() : state.error("unknown", AGY_STEP_DETAIL);
      return [usage, error, state.finish("error")];
    }
    // With an answer the run still succeeds, but a refusal is told before the finish.
    return [usage, ...(toolDenied ? [denied()] : []), state.finish("success", structured)];
  };

  const handlers = { init, step_update: step, result };
  return {
    push: (line) => readLine(state, line, "event", handlers),
    // A run that already finished gets no second ending, whatever standard error holds.
    end: (exitCode, stderr) =>
      state.finished ? [] : state.endWithoutResult(exitCode, stderrError(stderr, state)),
  };
}
