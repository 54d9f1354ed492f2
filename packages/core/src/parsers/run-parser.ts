import { parseRecord } from "@app/shared/foreign-json";
import type { JsonRecord } from "@app/shared/foreign-json";
import type {
  ErrorCategory,
  ErrorEvent,
  RunEvent,
  RunFinishedEvent,
  RunStatus,
} from "@app/shared/runs/run-events";

/** Turns the output of one run into run events. */
export interface RunParser {
  /** One line of standard output. */
  readonly push: (line: string) => readonly RunEvent[];
  /** Once, after the process has ended; -1 stands for no exit code. */
  readonly end: (exitCode: number, stderr: string) => readonly RunEvent[];
  /** A result has been told, and only work in the background may still follow it. */
  readonly holdsResult?: () => boolean;
}

/** Tokens that a conversation had used before this run; the tool counts on from there. */
export interface SpentTokens {
  readonly input: number;
  readonly cachedInput: number;
  readonly cacheWrite: number;
  readonly output: number;
}

export interface ParserOptions {
  /** The run must end with a structured result. */
  readonly structuredOutput: boolean;
  /** The run's folder, for tools that don't tell it. */
  readonly cwd?: string;
  /** The account's own folder, where Claude Code writes its plans. */
  readonly home?: string;
  readonly spentBefore?: SpentTokens;
  readonly now?: () => number;
}

/** This unreadable line of a run is one too many. */
const SKIP_LIMIT = 21;

/** What every parser keeps count of. */
export class RunState {
  sessionId = "";
  cwd: string | undefined;
  finished = false;
  errorEmitted = false;
  skipped = 0;

  skip(): readonly RunEvent[] {
    this.skipped += 1;
    return this.skipped === SKIP_LIMIT ? [this.error("bad_output", "skipped_lines")] : [];
  }

  error(category: ErrorCategory, detail?: string): ErrorEvent {
    this.errorEmitted = true;
    return { type: "error", category, ...(detail !== undefined && { detail }) };
  }

  /** `structured` goes in whenever there is one, null included. */
  finish(status: RunStatus, structured?: unknown): RunFinishedEvent {
    this.finished = true;
    return {
      type: "run_finished",
      status,
      sessionId: this.sessionId,
      ...(structured !== undefined && { structured }),
    };
  }

  endWithoutResult(exitCode: number, stderrError: ErrorEvent | null = null): readonly RunEvent[] {
    if (this.finished) return [];
    const events: RunEvent[] = [];
    if (stderrError) events.push(stderrError);
    else if (!this.errorEmitted)
      events.push(
        exitCode === 0
          ? this.error("bad_output", "no_result")
          : this.error("cli_crashed", `exit_${exitCode}`),
      );
    return [...events, this.finish("error")];
  }
}

/**
 * Reads one line as a record of a known kind and hands it on; whatever can't be read is counted.
 * `tag` is the field that names the kind.
 */
export function readLine<Kind extends string>(
  state: RunState,
  line: string,
  tag: string,
  handlers: Readonly<Record<Kind, (record: JsonRecord) => readonly RunEvent[]>>,
): readonly RunEvent[] {
  if (state.finished || line.trim() === "") return [];
  const record = parseRecord(line);
  if (!record) return state.skip();
  const kind = record[tag];
  if (typeof kind !== "string" || !Object.hasOwn(handlers, kind)) return state.skip();
  return handlers[kind as Kind](record);
}

/** The model's name as a field of its own, when there is one. */
export const modelField = (model: unknown): { model?: string } =>
  typeof model === "string" && model !== "" ? { model } : {};
