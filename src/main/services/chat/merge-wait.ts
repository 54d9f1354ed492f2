import { setTimeout as pause } from "node:timers/promises";
import type { LockPorts } from "@app/core/locks/lock-file";
import { projectLockHolder } from "@app/core/locks/project-lock";

/** Work that commits in the folder, and is soon over. */
const COMMITTERS = /^(?:merge|adopt)-/;

export interface MergeWaitOptions {
  readonly pollMs?: number;
  readonly maxMs?: number;
  readonly sleep?: (ms: number) => Promise<void>;
}

/**
 * Waits until no merge commits in the folder: a save point in its midst would keep a half-merged
 * project. False when the merge does not come to an end.
 */
export async function waitForMerge(
  folder: string,
  lock: LockPorts | undefined,
  { pollMs = 250, maxMs = 120_000, sleep = pause }: MergeWaitOptions = {},
): Promise<boolean> {
  if (!lock) return true;
  for (let waited = 0; ; waited += pollMs) {
    const holder = await projectLockHolder({ root: folder }, lock);
    if (!holder || !COMMITTERS.test(holder.runId)) return true;
    if (waited >= maxMs) return false;
    await sleep(pollMs);
  }
}
