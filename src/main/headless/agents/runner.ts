import { setTimeout as pause } from "node:timers/promises";
import { appendHandoffLine } from "@app/core/memory/handoff";
import { HANDOFF_FILE } from "@app/core/memory/memory-location";
import type { LockPorts, LockResult } from "@app/core/locks/lock-file";
import { acquireProjectLock, lockRequired } from "@app/core/locks/project-lock";
import type { EventLog } from "@app/shared/log";
import type { Adapters, RunHandle, RunOptions, RunRole } from "@app/shared/runs/adapter";
import type { RunEvent } from "@app/shared/runs/run-events";
import { errorCode } from "../../log/error-code.ts";
import { serialized } from "../files/serialized.ts";
import { isSafeCommand } from "./steps/allowed-commands.ts";
import { withMemory } from "./steps/prompt.ts";
import type { PromptSources, RunProject } from "./steps/prompt.ts";
import { refusedRun, unstarted, wrapRun } from "./steps/run-steps.ts";
import type { WrappedRun } from "./steps/run-steps.ts";

export interface AgentRunner {
  start(options: RunOptions): RunHandle;
  /** Ends every run of this runner; resolves once all have stopped. */
  interruptAll(): Promise<void>;
  /** Why the last failing run failed; null before one. */
  lastErrorDetail(): string | null;
  lastErrorModel(): string | null;
}

export interface AgentRunnerPorts extends Omit<PromptSources, "files"> {
  readonly adapters: Adapters;
  readonly project: RunProject;
  readonly runId: () => string;
  readonly pid?: number;
  /** The commands by which a team's work is checked, as argument lists. */
  readonly checklistCommands: () => readonly (readonly string[])[];
  readonly memory: LockPorts;
  readonly mergeWait?: {
    readonly pollMs?: number;
    readonly maxMs?: number;
    readonly sleep?: (ms: number) => Promise<void>;
  };
  readonly log: EventLog;
}

const NEXT_STEP: Readonly<Record<RunRole, string>> = {
  pm: "approve plan",
  builder: "collect evidence",
  tester: "judge verdict",
};

const LOCKED_DETAIL = "project_locked";

/** Starts the AI's runs in one project: one that may edit has the folder to itself. */
export function createAgentRunner(ports: AgentRunnerPorts): AgentRunner {
  const { project, memory, log } = ports;
  const root = project.memoryRoot ?? project.root;
  const active = new Set<RunHandle>();
  let errorDetail: string | null = null;
  let errorModel: string | null = null;

  async function takeLock(run: WrappedRun): Promise<LockResult> {
    const { pollMs = 500, maxMs: maxWaitMs = 120_000, sleep = pause } = ports.mergeWait ?? {};
    const owner = { runId: ports.runId(), pid: ports.pid ?? process.pid };
    let result = await acquireProjectLock(project, owner, memory);
    // A merge is over soon; whoever else holds the folder may work for an hour.
    for (let waited = 0; waited < maxWaitMs; waited += pollMs) {
      if (result.ok || !result.holder.runId.startsWith("merge-") || run.interrupted()) break;
      await sleep(pollMs);
      result = await acquireProjectLock(project, owner, memory);
    }
    return result;
  }

  async function afterRun(options: RunOptions, outcome: string): Promise<void> {
    const { provider, role, profileId } = options;
    const { files } = memory;
    try {
      await serialized(files.join(root, ports.appFolder, HANDOFF_FILE), () =>
        appendHandoffLine(
          { root, appFolder: ports.appFolder },
          {
            provider,
            role,
            profileId,
            lastStep: `${role} run ${outcome}`,
            nextStep: outcome === "success" ? NEXT_STEP[role] : `rerun ${role}`,
          },
          memory,
        ),
      );
    } catch (error) {
      log.warn("headless.memory_failed", { role, code: errorCode(error) });
    }
  }

  async function* steps(options: RunOptions, run: WrappedRun): AsyncGenerator<RunEvent> {
    let outcome = "error";
    let lock: LockResult | null = null;
    const watch = (event: RunEvent): void => {
      if (event.type === "rate_limited") outcome = "quota";
      if (event.type === "run_finished" && event.status !== "error") outcome = event.status;
      if (event.type !== "error") return;
      outcome = event.category;
      errorDetail = event.detail ?? event.category;
      errorModel = event.cliModel ?? null;
    };
    try {
      if (lockRequired(options.access)) {
        lock = await takeLock(run);
        if (!lock.ok) {
          errorDetail = LOCKED_DETAIL;
          errorModel = null;
          return yield* refusedRun(LOCKED_DETAIL);
        }
      }
      const prompt = run.interrupted()
        ? ""
        : await withMemory(options, { ...ports, files: memory.files });
      if (run.interrupted()) {
        outcome = "interrupted";
        return yield unstarted("interrupted");
      }
      const edits = options.role === "builder" && options.access === "edit";
      const inner = run.follow(
        ports.adapters[options.provider].startRun({
          ...options,
          ...(edits && { allowedCommands: safeCommands(ports.checklistCommands()) }),
          prompt,
        }),
      );
      for await (const event of inner) {
        watch(event);
        yield event;
      }
    } finally {
      if (lock?.ok) await release(lock);
      await afterRun(options, outcome);
    }
  }

  /** The run has ended as it has; a lock file that cannot go now is told in the log. */
  async function release(lock: Extract<LockResult, { ok: true }>): Promise<void> {
    try {
      await lock.release();
    } catch (error) {
      log.warn("headless.lock_release_failed", { code: errorCode(error) });
    }
  }

  return {
    start(options) {
      const handle = wrapRun(async function* (run) {
        try {
          yield* steps(options, run);
        } finally {
          active.delete(handle);
        }
      });
      active.add(handle);
      return handle;
    },
    async interruptAll() {
      const results = await Promise.allSettled(Array.from(active, (run) => run.interrupt()));
      const failed = results.find((result) => result.status === "rejected");
      if (failed) throw failed.reason;
    },
    lastErrorDetail: () => errorDetail,
    lastErrorModel: () => errorModel,
  };
}

/** Only commands that no shell could read as more than one. */
function safeCommands(commands: readonly (readonly string[])[]): readonly string[] {
  const texts = commands.map((command) => command.join(" ").trim());
  return [...new Set(texts.filter(isSafeCommand))];
}
