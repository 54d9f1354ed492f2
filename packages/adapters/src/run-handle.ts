/*
 * Turns one run's options into a stream of events that can be read once, plus an `interrupt` that
 * works at whatever stage the run is in. Control goes from planning through an optional wait for a
 * slot to the spawn, after which `RunStream` reads the process to its end. The generator and
 * `interrupt` share `state`, `wait`, `run` and `client`: each is filled in when its stage is
 * reached, and `state.stop` is checked again after the awaits in between.
 */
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
import { spentTokens } from "./codex-thread-log.ts";
import type { AdapterDeps } from "./deps.ts";
import { acpModeId, promptText } from "./run-args.ts";
import { failedRun, finishedRun } from "./run-ending.ts";
import { RunLog } from "./run-log.ts";
import { planRun } from "./run-plan.ts";
import type { RunPlan } from "./run-plan.ts";
import { RunStream } from "./run-stream.ts";
import type { Events, RunState } from "./run-stream.ts";
import { ToolProcess, logKillFailure } from "./tool-process.ts";
import type { Semaphore, SlotWait } from "./semaphore.ts";

const PARSERS: Readonly<Record<ProviderId, (options: ParserOptions) => RunParser>> = {
  claude: claude.createParser,
  codex: codex.createParser,
  antigravity: antigravity.createParser,
};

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
  // A resumed run starts out with the id it was asked to resume, so an ending before the tool
  // names its session still carries it; a new run carries an empty id until `run_started`.
  const state: RunState = { sessionId: options.resumeId ?? "", stop: null };
  let wait: SlotWait | null = null;
  let run: ToolProcess | null = null;
  let client: AcpClient | null = null;

  const interrupted = (): RunEvent => finishedRun("interrupted", state.sessionId);
  const failed = (category: ErrorCategory, detail: string): readonly RunEvent[] =>
    failedRun(category, detail, state.sessionId);
  const refused = (category: ErrorCategory, detail: string): readonly RunEvent[] => {
    log.refused(category, detail);
    return failed(category, detail);
  };

  async function* events(): Events {
    if (state.stop) return yield interrupted();
    let plan: RunPlan;
    try {
      plan = await planRun(provider, options, deps);
    } catch (error) {
      // An expected refusal becomes an error event and a `run_finished`; anything else is thrown
      // on to the reader.
      if (!(error instanceof AdapterRefusal)) throw error;
      return yield* refused(error.category, error.detail);
    }
    if (state.stop) return yield interrupted();
    if (!slots) return yield* start(plan);
    wait = slots.acquire();
    // A cancelled wait never held a slot, so this return must stay outside the `try`: a release
    // here would free a slot that belongs to another run.
    if (!(await wait.ready)) return yield interrupted();
    try {
      yield* start(plan);
    } finally {
      // Also reached when the reader stops early or `start` throws, so the slot goes to the next
      // waiter either way.
      slots.release();
    }
  }

  async function* start(plan: RunPlan): Events {
    // A missing `agyApproval` counts as refused, like a failed check; `acpClient` relies on that
    // when it uses the approval without a test.
    if (plan.acp && !(await options.agyApproval?.confirmVersion().catch(() => false)))
      return yield* refused("cli_crashed", AGY_CHANGED_DETAIL);
    // Must be read before the spawn, while the thread's log holds only the usage of earlier runs.
    const spentBefore =
      provider === "codex" && options.resumeId !== undefined
        ? await spentTokens(plan.account.env.CODEX_HOME, options.resumeId)
        : null;
    // Last look before a process exists. From here to the assignment of `run` nothing awaits, so
    // an interrupt either shows up here or finds a process to end.
    if (state.stop) return yield interrupted();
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
    const started = { provider, options, plan, deps, state, tool: run, parser, client, log };
    yield* new RunStream(started).events();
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

  let taken = false;
  return {
    [Symbol.asyncIterator]: () => {
      // A second reader would start a second process on the same shared state.
      if (taken) throw new Error("run_handle_single_consumer");
      taken = true;
      return events();
    },
    interrupt: async () => {
      // An earlier timeout or stall stays the cause. Before the first read this line is all that
      // happens, and `events` then ends at its first check.
      state.stop ??= "interrupt";
      // Does nothing once the slot is granted.
      wait?.cancel();
      client?.cancel();
      await run?.end();
    },
  };
}
