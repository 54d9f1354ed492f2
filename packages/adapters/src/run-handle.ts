import { homedir } from "node:os";
import { join } from "node:path";
import * as antigravity from "@app/core/parsers/antigravity";
import * as claude from "@app/core/parsers/claude";
import * as codex from "@app/core/parsers/codex";
import type { ParserOptions, RunParser } from "@app/core/parsers/run-parser";
import type { SpawnHandle } from "@app/platform/port";
import { AdapterRefusal } from "@app/shared/runs/adapter";
import type { RunHandle, RunOptions } from "@app/shared/runs/adapter";
import { AGY_CHANGED_DETAIL } from "@app/shared/runs/error-cards";
import type { ErrorCategory, ProviderId, RunEvent } from "@app/shared/runs/run-events";
import { createAcpClient } from "./acp/client.ts";
import type { AcpClient } from "./acp/client.ts";
import { spentTokens, threadContext } from "./codex-thread-log.ts";
import type { AdapterDeps } from "./deps.ts";
import { acpModeId, promptText } from "./run-args.ts";
import { withCost } from "./run-cost.ts";
import { endingOf, failedRun, finishedRun } from "./run-ending.ts";
import type { StopCause } from "./run-ending.ts";
import { RunLog } from "./run-log.ts";
import { planRun } from "./run-plan.ts";
import type { RunPlan } from "./run-plan.ts";
import { ToolProcess, logKillFailure } from "./tool-process.ts";
import type { Semaphore, SlotWait } from "./semaphore.ts";

const CODEX_STALL_MS = 600_000;
/** Claude Code is known to tell its result and then stay: a tool that is done gets this long to leave. */
const LEAVE_MS = 10_000;
/** It also waits for what it left running in the background, and ends that itself after 10 minutes. */
const BACKGROUND_MS = 660_000;

const PARSERS: Readonly<Record<ProviderId, (options: ParserOptions) => RunParser>> = {
  claude: claude.createParser,
  codex: codex.createParser,
  antigravity: antigravity.createParser,
};

/** What the tools say on standard error when they don't know the conversation to resume. */
const RESUME_REFUSAL_TEXT: Readonly<Partial<Record<ProviderId, string>>> = {
  claude: "no conversation found with session id",
  codex: "no rollout found for thread id",
};

type Events = AsyncGenerator<RunEvent, void, undefined>;

/**
 * One run of one tool, from its options to its last event. Whatever happens, the events end with one
 * `run_finished`; only a preparation that fails in an unforeseen way reaches the reader as an error.
 */
export function createRunHandle(
  provider: ProviderId,
  options: RunOptions,
  deps: AdapterDeps,
  slots?: Semaphore,
): RunHandle {
  const log = new RunLog(deps.log, provider, options);
  let sessionId = options.resumeId ?? "";
  /** Why we end the run ourselves. Only the first cause counts. */
  let stop: StopCause | null = null;
  let wait: SlotWait | null = null;
  let run: ToolProcess | null = null;
  let client: AcpClient | null = null;

  const interrupted = (): RunEvent => finishedRun("interrupted", sessionId);
  const failed = (category: ErrorCategory, detail: string): readonly RunEvent[] =>
    failedRun(category, detail, sessionId);
  const refused = (category: ErrorCategory, detail: string): readonly RunEvent[] => {
    log.refused(category, detail);
    return failed(category, detail);
  };

  async function* events(): Events {
    if (stop) return yield interrupted();
    let plan: RunPlan;
    try {
      plan = await planRun(provider, options, deps);
    } catch (error) {
      if (!(error instanceof AdapterRefusal)) throw error;
      return yield* refused(error.category, error.detail);
    }
    if (stop) return yield interrupted();
    if (!slots) return yield* start(plan);
    wait = slots.acquire();
    if (!(await wait.ready)) return yield interrupted();
    try {
      yield* start(plan);
    } finally {
      slots.release();
    }
  }

  async function* start(plan: RunPlan): Events {
    if (plan.acp && !(await options.agyApproval?.confirmVersion().catch(() => false)))
      return yield* refused("cli_crashed", AGY_CHANGED_DETAIL);
    const spentBefore =
      provider === "codex" && options.resumeId !== undefined
        ? await spentTokens(plan.account.env.CODEX_HOME, options.resumeId)
        : null;
    if (stop) return yield interrupted();
    let child: SpawnHandle;
    try {
      child = deps.platform.spawn({
        exe: plan.exe,
        args: plan.args,
        cwd: options.cwd,
        env: plan.account.env,
        stdin: plan.stdin,
        ...(plan.acp && { keepStdinOpen: true }),
      });
    } catch {
      log.spawnFailed();
      return yield* failed("cli_crashed", "spawn_failed");
    }
    log.spawned(child.pid, plan, options);
    run = new ToolProcess(child, (error) => logKillFailure(deps.log, provider, error));
    client = plan.acp ? acpClient(child) : null;
    const parser = PARSERS[provider]({
      structuredOutput: options.jsonSchemaPath !== undefined,
      cwd: options.cwd,
      home: plan.account.env.CLAUDE_CONFIG_DIR ?? join(homedir(), ".claude"),
      ...(spentBefore && { spentBefore }),
    });
    yield* follow(run, plan, parser);
  }

  const acpClient = (child: SpawnHandle): AcpClient =>
    createAcpClient({
      cwd: options.cwd,
      prompt: promptText(options, true),
      ...(options.resumeId !== undefined && { resumeId: options.resumeId }),
      ...(options.model !== undefined && { model: options.model }),
      modeId: acpModeId(options),
      approval: options.agyApproval!,
      write: (line) => child.write(line),
    });

  async function* follow(tool: ToolProcess, plan: RunPlan, parser: RunParser): Events {
    const { child } = tool;
    /** The tool has told its outcome. */
    let told = false;
    let wrongSession = false;
    /** Events of a resumed run, until the tool has named its session. */
    let held: RunEvent[] | null = options.resumeId === undefined ? null : [];

    const stopAfter = (name: "timeout" | "stall", ms: number): void =>
      tool.after(name === "timeout" ? "limit" : "stall", ms, () => {
        stop ??= name;
        client?.cancel();
        void tool.endLogged();
      });
    const letLeave = (ms = LEAVE_MS): void => tool.after("leave", ms, () => void tool.endLogged());
    const watchSilence = (): void => {
      if (provider === "codex" && options.access === "edit")
        stopAfter("stall", deps.codexStallMs ?? CODEX_STALL_MS);
    };

    /** Antigravity starts a new conversation when it doesn't know the one to resume. */
    const isOtherSession = (event: RunEvent): boolean =>
      provider === "antigravity" &&
      options.resumeId !== undefined &&
      (event.type === "run_started" || (event.type === "run_finished" && event.sessionId !== "")) &&
      event.sessionId !== options.resumeId;

    async function* pass(event: RunEvent): Events {
      if (held && event.type !== "run_started") {
        held.push(event);
        return;
      }
      const before = held ?? [];
      held = null;
      yield* before;
      yield event;
    }

    async function* take(batch: readonly RunEvent[]): Events {
      for (const raw of batch) {
        const event = withCost(raw, provider, plan.account.profile.mode, options.model);
        if (isOtherSession(event)) {
          wrongSession = true;
          return await tool.endLogged();
        }
        log.noteToolEvent(event);
        if (event.type === "run_started") sessionId = event.sessionId;
        if (provider === "codex" && event.type === "usage") {
          const context = await threadContext(plan.account.env.CODEX_HOME, sessionId);
          if (context) yield* pass(context);
        }
        if (event.type === "run_finished") {
          told = true;
          letLeave();
        }
        yield* pass(event);
        // These stay until somebody ends them.
        const stays = client !== null || (provider === "codex" && log.errorCategory === "auth");
        if (event.type === "run_finished" && stays) await tool.endLogged();
      }
    }

    async function* read(): Events {
      const heard = (): void => {
        log.countLine();
        watchSilence();
      };
      const dropped = (): boolean => stop !== null || wrongSession;
      if (client) {
        for await (const batch of client.events(tool.lines(), heard))
          if (!dropped()) yield* take(batch);
        return;
      }
      for await (const line of tool.lines()) {
        heard();
        if (dropped()) continue;
        log.readLine(line);
        yield* take(parser.push(line));
        if (parser.holdsResult?.()) letLeave(BACKGROUND_MS);
      }
    }

    const logEnd = (exitCode: number | null, stopDetail?: string): void =>
      log.ended({
        exitCode,
        stop,
        stderr: child.stderr(),
        told,
        ...(stopDetail !== undefined && { stopDetail }),
      });

    try {
      const { timeoutMs = 0 } = options;
      if (Number.isFinite(timeoutMs) && timeoutMs > 0) stopAfter("timeout", timeoutMs);
      watchSilence();
      yield* read();
      letLeave();
      let exitCode: number | null;
      try {
        exitCode = await tool.exitCode();
      } catch {
        const crash = failed("cli_crashed", "spawn_failed");
        for (const event of crash) log.note(event);
        logEnd(null);
        return yield* crash;
      }
      tool.clearTimers();
      const stderr = child.stderr();
      const refusal = RESUME_REFUSAL_TEXT[provider];
      const unknownSession =
        held !== null && refusal !== undefined && stderr.toLowerCase().includes(refusal);
      const sessionRefused = wrongSession || unknownSession;
      const { sandbox } = plan;
      const { events, detail } = endingOf({
        sessionId,
        sessionRefused,
        stop,
        // A run that only waited for what it left running had an outcome too.
        told: told || (stop === "timeout" && parser.holdsResult?.() === true),
        sandbox,
        stderr,
        started: log.events > 0,
        lastWords: () => (client ? client.end(exitCode ?? -1) : parser.end(exitCode ?? -1, stderr)),
      });
      if (stop === "stall" && !told && sandbox === "mxc") deps.codexStalled?.(plan.account.profile);
      for (const event of events) log.note(event);
      logEnd(exitCode, detail);
      if (!sessionRefused) yield* held ?? [];
      yield* events;
    } finally {
      client?.cancel();
      logEnd(null);
      await tool.close();
    }
  }

  let taken = false;
  return {
    [Symbol.asyncIterator]: () => {
      if (taken) throw new Error("run_handle_single_consumer");
      taken = true;
      return events();
    },
    interrupt: async () => {
      stop ??= "interrupt";
      wait?.cancel();
      client?.cancel();
      await run?.end();
    },
  };
}
