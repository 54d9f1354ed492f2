import { setTimeout as pause } from "node:timers/promises";
import type { LockPorts, LockResult } from "@app/core/locks/lock-file";
import { acquireProjectLock, lockRequired } from "@app/core/locks/project-lock";
import type { EventLog } from "@app/shared/log";
import { errorCode } from "../../../log/error-code.ts";
import { refusedRun } from "./run-steps.ts";
import type { RunAtStep, RunStep } from "./run-steps.ts";

/** How long a run waits for a merge that holds its folder. */
export interface MergeWait {
  readonly pollMs?: number;
  readonly maxMs?: number;
  readonly sleep?: (ms: number) => Promise<void>;
}

export interface ProjectLockPorts {
  readonly memory: LockPorts;
  readonly mergeWait?: MergeWait;
  readonly log: EventLog;
}

export const LOCKED_DETAIL = "project_locked";

/** A run that may edit has its folder to itself. */
export const holdFolder =
  (root: string, runId: string, ports: ProjectLockPorts): RunStep =>
  async (options, run) => {
    if (!lockRequired(options.access)) return options;
    const lock = await takeLock(root, runId, ports, run);
    if (!lock.ok) return refusedRun(LOCKED_DETAIL);
    run.atEnd(async () => {
      try {
        await lock.release();
      } catch (error) {
        // The run has ended as it has.
        ports.log.warn("headless.lock_release_failed", { code: errorCode(error) });
      }
    });
    return options;
  };

async function takeLock(
  root: string,
  runId: string,
  { memory, mergeWait = {} }: ProjectLockPorts,
  run: RunAtStep,
): Promise<LockResult> {
  const { pollMs = 500, maxMs = 120_000, sleep = pause } = mergeWait;
  const take = () => acquireProjectLock({ root }, { runId, pid: process.pid }, memory);
  let result = await take();
  // A merge is over soon; whoever else holds the folder may work for an hour.
  for (let waited = 0; waited < maxMs; waited += pollMs) {
    if (result.ok || !result.holder.runId.startsWith("merge-") || run.interrupted()) break;
    await sleep(pollMs);
    result = await take();
  }
  return result;
}
