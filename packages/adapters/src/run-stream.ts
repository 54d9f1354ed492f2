import type { RunParser } from "@app/core/parsers/run-parser";
import { estimateCostUsd } from "@app/shared/runs/cost";
import type { RunOptions } from "@app/shared/runs/adapter";
import type { ProfileMode } from "@app/shared/runs/error-cards";
import type { ProviderId, RunCost, RunEvent, UsageEvent } from "@app/shared/runs/run-events";
import type { AcpClient } from "./acp/client.ts";
import { threadContext } from "./codex-thread-log.ts";
import type { AdapterDeps } from "./deps.ts";
import { endingOf, failedRun } from "./run-ending.ts";
import type { StopCause } from "./run-ending.ts";
import type { RunLog } from "./run-log.ts";
import type { RunPlan } from "./run-plan.ts";
import type { ToolProcess } from "./tool-process.ts";

const CODEX_STALL_MS = 600_000;
/** Claude Code is known to tell its result and then stay: a tool that is done gets this long to leave. */
const LEAVE_MS = 10_000;
/** It also waits for what it left running in the background, and ends that itself after 10 minutes. */
const BACKGROUND_MS = 660_000;

/** What the tools say on standard error when they don't know the conversation to resume. */
const RESUME_REFUSAL_TEXT: Readonly<Partial<Record<ProviderId, string>>> = {
  claude: "no conversation found with session id",
  codex: "no rollout found for thread id",
};

export type Events = AsyncGenerator<RunEvent, void, undefined>;

/** What a run's events and whoever stops the run both know. */
export interface RunState {
  sessionId: string;
  /** Why we end the run ourselves. Only the first cause counts. */
  stop: StopCause | null;
}

/** A run whose tool has been started. */
export interface StartedRun {
  readonly provider: ProviderId;
  readonly options: RunOptions;
  readonly plan: RunPlan;
  readonly deps: Pick<AdapterDeps, "codexStallMs" | "codexStalled">;
  readonly state: RunState;
  readonly tool: ToolProcess;
  readonly parser: RunParser;
  /** For a tool that is a conversation, not one stream. */
  readonly client: AcpClient | null;
  readonly log: RunLog;
}

/** Everything that a started tool tells, up to the end of its process. */
export class RunStream {
  readonly #run: StartedRun;
  /** The tool has told its outcome. */
  #told = false;
  #wrongSession = false;
  /** Events of a resumed run, until the tool has named its session. */
  #held: RunEvent[] | null;

  constructor(run: StartedRun) {
    this.#run = run;
    this.#held = run.options.resumeId === undefined ? null : [];
  }

  async *events(): Events {
    const { options, tool, client } = this.#run;
    try {
      const { timeoutMs = 0 } = options;
      if (Number.isFinite(timeoutMs) && timeoutMs > 0) this.#stopAfter("timeout", timeoutMs);
      this.#watchSilence();
      yield* this.#read();
      this.#letLeave();
      yield* this.#end();
    } finally {
      client?.cancel();
      this.#logEnd(null);
      await tool.close();
    }
  }

  // ---- what may end the tool

  #stopAfter(name: "timeout" | "stall", ms: number): void {
    const { state, client, tool } = this.#run;
    tool.after(name === "timeout" ? "limit" : "stall", ms, () => {
      state.stop ??= name;
      client?.cancel();
      void tool.endLogged();
    });
  }

  #letLeave(ms = LEAVE_MS): void {
    const { tool } = this.#run;
    tool.after("leave", ms, () => void tool.endLogged());
  }

  #watchSilence(): void {
    const { provider, options, deps } = this.#run;
    if (provider === "codex" && options.access === "edit")
      this.#stopAfter("stall", deps.codexStallMs ?? CODEX_STALL_MS);
  }

  // ---- what the tool tells

  async *#read(): Events {
    const { client, tool, parser, log, state } = this.#run;
    const heard = (): void => {
      log.countLine();
      this.#watchSilence();
    };
    const dropped = (): boolean => state.stop !== null || this.#wrongSession;
    if (client) {
      for await (const batch of client.events(tool.lines(), heard))
        if (!dropped()) yield* this.#take(batch);
      return;
    }
    for await (const line of tool.lines()) {
      heard();
      if (dropped()) continue;
      log.readLine(line);
      yield* this.#take(parser.push(line));
      if (parser.holdsResult?.()) this.#letLeave(BACKGROUND_MS);
    }
  }

  async *#take(batch: readonly RunEvent[]): Events {
    const { provider, options, plan, state, tool, client, log } = this.#run;
    for (const raw of batch) {
      const event = withCost(raw, provider, plan.account.profile.mode, options.model);
      if (this.#isOtherSession(event)) {
        this.#wrongSession = true;
        return await tool.endLogged();
      }
      log.noteToolEvent(event);
      if (event.type === "run_started") state.sessionId = event.sessionId;
      if (provider === "codex" && event.type === "usage") {
        const context = await threadContext(plan.account.env.CODEX_HOME, state.sessionId);
        if (context) yield* this.#pass(context);
      }
      if (event.type === "run_finished") {
        this.#told = true;
        this.#letLeave();
      }
      yield* this.#pass(event);
      // These stay until somebody ends them.
      const stays = client !== null || (provider === "codex" && log.errorCategory === "auth");
      if (event.type === "run_finished" && stays) await tool.endLogged();
    }
  }

  /** Antigravity starts a new conversation when it doesn't know the one to resume. */
  #isOtherSession(event: RunEvent): boolean {
    const { provider, options } = this.#run;
    return (
      provider === "antigravity" &&
      options.resumeId !== undefined &&
      (event.type === "run_started" || (event.type === "run_finished" && event.sessionId !== "")) &&
      event.sessionId !== options.resumeId
    );
  }

  *#pass(event: RunEvent): Generator<RunEvent, void, undefined> {
    if (this.#held && event.type !== "run_started") {
      this.#held.push(event);
      return;
    }
    const before = this.#held ?? [];
    this.#held = null;
    yield* before;
    yield event;
  }

  // ---- what is left to say

  async *#end(): Events {
    const { provider, plan, deps, state, tool, client, parser, log } = this.#run;
    let exitCode: number | null;
    try {
      exitCode = await tool.exitCode();
    } catch {
      const crash = failedRun("cli_crashed", "spawn_failed", state.sessionId);
      for (const event of crash) log.note(event);
      this.#logEnd(null);
      return yield* crash;
    }
    tool.clearTimers();
    const stderr = tool.child.stderr();
    const refusal = RESUME_REFUSAL_TEXT[provider];
    const unknownSession =
      this.#held !== null && refusal !== undefined && stderr.toLowerCase().includes(refusal);
    const sessionRefused = this.#wrongSession || unknownSession;
    const { sandbox } = plan;
    const { stop, sessionId } = state;
    const { events, detail } = endingOf({
      sessionId,
      sessionRefused,
      stop,
      // A run that only waited for what it left running had an outcome too.
      told: this.#told || (stop === "timeout" && parser.holdsResult?.() === true),
      sandbox,
      stderr,
      started: log.events > 0,
      lastWords: () => (client ? client.end(exitCode ?? -1) : parser.end(exitCode ?? -1, stderr)),
    });
    if (stop === "stall" && !this.#told && sandbox === "mxc")
      deps.codexStalled?.(plan.account.profile);
    for (const event of events) log.note(event);
    this.#logEnd(exitCode, detail);
    if (!sessionRefused) yield* this.#held ?? [];
    yield* events;
  }

  #logEnd(exitCode: number | null, stopDetail?: string): void {
    const { log, state, tool } = this.#run;
    log.ended({
      exitCode,
      stop: state.stop,
      stderr: tool.child.stderr(),
      told: this.#told,
      ...(stopDetail !== undefined && { stopDetail }),
    });
  }
}

function priceOf(event: UsageEvent, provider: ProviderId, model?: string): number | null {
  if (provider === "claude") return event.costEst ?? null;
  return model === undefined ? null : estimateCostUsd(model, event);
}

/** Only a run on an API key costs money of its own; a subscription's usage gets no price. */
function withCost(
  event: RunEvent,
  provider: ProviderId,
  mode: ProfileMode,
  model?: string,
): RunEvent {
  if (event.type !== "usage" || mode !== "apiKey" || provider === "antigravity") return event;
  const usd = priceOf(event, provider, model);
  const unpriced: RunCost = { unknown: true, ...(model !== undefined && { model }) };
  return { ...event, cost: usd === null ? unpriced : { usd } };
}
