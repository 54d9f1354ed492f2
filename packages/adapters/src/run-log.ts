/*
 * Collects what is worth logging about a run while it goes on, and writes it as a few entries: a
 * refusal or failed spawn, the spawn, the announced tools and the end. `RunStream` feeds it lines
 * and events as they arrive; the counters and last codes kept here go into the closing entry,
 * which is written once.
 */
import type { EventLog } from "@app/shared/log";
import type { RunOptions } from "@app/shared/runs/adapter";
import type {
  ErrorCategory,
  ProviderId,
  RateLimitWindow,
  RunEvent,
} from "@app/shared/runs/run-events";
import type { RunPlan } from "./run-plan.ts";
import { agyStderrCode, initTools, nextCliCode } from "./tool-codes.ts";

/** The tool tells what it can use in one of its first lines. */
const INIT_SCAN_LINES = 5;

interface RunEnd {
  readonly exitCode: number | null;
  /** Why the system itself ended the run, if it did. */
  readonly stop: string | null;
  readonly stopDetail?: string;
  readonly stderr: string;
  /** The tool had told its outcome. */
  readonly told: boolean;
}

/** What the log gets to know of one run: never the prompt, an output, a path or a key. */
export class RunLog {
  readonly #log: EventLog;
  readonly #provider: ProviderId;
  readonly #who: Readonly<Record<string, string>>;
  #lines = 0;
  #events = 0;
  #toolsTold = false;
  #cliCode: string | null = null;
  #window: RateLimitWindow | null = null;
  #ended = false;
  /**
   * Category of the latest error event. `RunStream` reads it too, to tell whether a codex process
   * has to be ended after its outcome.
   */
  errorCategory: ErrorCategory | null = null;

  constructor(log: EventLog, provider: ProviderId, options: RunOptions) {
    this.#log = log;
    this.#provider = provider;
    const { profileId, role, access } = options;
    this.#who = { provider, profileId, role, access };
  }

  /** How many events the tool has given. */
  get events(): number {
    // `RunStream` takes a count above zero as the sign that the tool had started.
    return this.#events;
  }

  refused(category: ErrorCategory, detail: string): void {
    this.#log.warn("adapters.run_refused", { ...this.#who, category, detail });
  }

  spawnFailed(): void {
    this.#log.warn("adapters.spawn_failed", this.#who);
  }

  spawned(pid: number | undefined, plan: RunPlan, options: RunOptions): void {
    this.#log.info("adapters.run_spawned", {
      ...this.#who,
      pid: pid ?? null,
      argCount: plan.args.length,
      stdinChars: plan.stdin.length,
      envVars: plan.account.names.join(","),
      resume: options.resumeId !== undefined,
      schema: options.jsonSchemaPath !== undefined,
    });
  }

  /**
   * Counts lines that are dropped after a stop as well, and has to run before `readLine` for the
   * same line, which compares this count with the scan limit.
   */
  countLine(): void {
    this.#lines += 1;
  }

  readLine(line: string): void {
    const provider = this.#provider;
    // Stays ahead of the early return, because an error can come in any line, not just the first
    // five.
    this.#cliCode = nextCliCode(provider, line, this.#cliCode);
    if (this.#toolsTold || this.#lines > INIT_SCAN_LINES) return;
    const tools = initTools(provider, line);
    if (!tools) return;
    this.#toolsTold = true;
    const fields = { provider, count: tools.length, tools: tools.join(",") };
    this.#log.info("adapters.effective_tools", fields);
  }

  note(event: RunEvent): void {
    if (event.type === "error") this.errorCategory = event.category;
    // The fallback keeps `#window` set, so the closing entry reports the rate limit even when the
    // event names no window.
    if (event.type === "rate_limited") this.#window = event.window ?? "unknown";
  }

  /**
   * For events from the tool itself; those made up at the end of a run go through `note` and don't
   * raise the count.
   */
  noteToolEvent(event: RunEvent): void {
    this.#events += 1;
    this.note(event);
  }

  /** Once a run; later calls say nothing. */
  ended({ exitCode, stop, stopDetail, stderr, told }: RunEnd): void {
    // `RunStream` calls this again on its way out with a null exit code; the first entry, with the
    // real code, must win.
    if (this.#ended) return;
    this.#ended = true;
    const code = this.#provider === "antigravity" ? agyStderrCode(stderr) : this.#cliCode;
    // A code seen before we stopped the run doesn't explain its end: with `stop` "timeout" and
    // `told` false it is dropped, with `told` true it is kept.
    const errorCode = stop === null || told ? code : null;
    this.#log.info("adapters.run_ended", {
      ...this.#who,
      exitCode,
      lines: this.#lines,
      events: this.#events,
      stop,
      stderrChars: stderr.length,
      ...(stopDetail !== undefined && { stopDetail }),
      ...(this.errorCategory && { errorCategory: this.errorCategory }),
      ...(this.errorCategory && errorCode && { errorCode }),
      ...(this.#window && { rateLimited: true, window: this.#window }),
    });
  }
}
