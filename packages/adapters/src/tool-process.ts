import type { SpawnHandle } from "@app/platform/port";
import type { EventLog } from "@app/shared/log";
import type { ProviderId } from "@app/shared/runs/run-events";
import { within } from "@app/shared/time-limit";
import { LastOutput } from "./last-output.ts";

/** The longest delay that a timer takes. */
const MAX_TIMER_MS = 2_147_483_647;
/** The longest that ending a tree may take before everybody goes on without it. */
const KILL_MS = 30_000;

export function logKillFailure(log: EventLog, provider: ProviderId, error: unknown): void {
  const message = error instanceof Error ? error.message : "unknown";
  log.warn("adapters.kill_failed", { provider, detail: message.slice(0, 80) });
}

const inTime = (killing: Promise<void>): Promise<void> =>
  within(killing, KILL_MS, () => {
    throw new Error("kill_tree_failed:timeout");
  });

/** One started tool, and the timers that may end it. */
export class ToolProcess {
  readonly child: SpawnHandle;
  readonly #onKillFailure: (error: unknown) => void;
  readonly #output = new LastOutput();
  readonly #timers = new Map<string, NodeJS.Timeout>();
  #ended = false;

  constructor(child: SpawnHandle, onKillFailure: (error: unknown) => void) {
    this.child = child;
    this.#onKillFailure = onKillFailure;
    const over = (): void => {
      this.#ended = true;
      this.#output.expect();
    };
    child.ended.then(over, over);
  }

  /** Standard output; it ends with the process, even when a survivor holds the pipe. */
  lines(): AsyncIterable<string> {
    return this.#output.lines(this.child.lines);
  }

  exitCode(): Promise<number | null> {
    return this.#output.exitCode(this.child.exit, this.child.ended);
  }

  /** Ends whatever is left of the tree; rejected when that fails or takes too long. */
  async end(): Promise<void> {
    if (this.#ended) return;
    try {
      await inTime(this.child.killTree());
    } catch (error) {
      this.#output.expect(); // a tree that can't be ended must not keep the run open either
      throw error;
    }
  }

  /** Like `end`, for callers that can do nothing about a failure. */
  endLogged(): Promise<void> {
    return this.end().catch(this.#onKillFailure);
  }

  /** Calls back after this time, unless the timer of this name is set again before. */
  after(name: "limit" | "stall" | "leave", ms: number, then: () => void): void {
    clearTimeout(this.#timers.get(name));
    this.#timers.set(name, setTimeout(then, Math.min(ms, MAX_TIMER_MS)));
  }

  clearTimers(): void {
    for (const timer of this.#timers.values()) clearTimeout(timer);
  }

  /** Gives everything back; rejected when the tree may be left. */
  async close(): Promise<void> {
    this.clearTimers();
    try {
      await this.end();
      // A server that the AI has started and left would keep its port and the project's files.
      if (this.#output.wasCut) await inTime(this.child.endSurvivors());
    } finally {
      this.#output.close();
    }
  }

  /** Like `close`, for callers that don't wait. */
  closeLogged(): void {
    this.close().catch(this.#onKillFailure);
  }
}
