import { readFileSync } from "node:fs";
import os from "node:os";

export interface ProcessProbe {
  readonly isAlive: (pid: number) => boolean;
}

/** Whether a process id is in use; a process that we may not touch is alive too. */
export function isPidAlive(pid: number): boolean {
  // Zero and negative numbers mean groups of processes to the operating system.
  if (pid <= 0 || pid !== (pid | 0)) return false;
  try {
    process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== "ESRCH";
  }
  return !(process.platform === "linux" && isZombie(pid));
}

export const createProcessProbe = (): ProcessProbe => ({ isAlive: isPidAlive });

/** A process that has ended keeps its id until its parent asks for the exit code. */
function isZombie(pid: number): boolean {
  try {
    return /^State:\s+Z/m.test(readFileSync(`/proc/${pid}/status`, "utf8"));
  } catch {
    return false; // gone meanwhile, or hidden: what the first answer said holds
  }
}

/** The earliest answer holds: a clock that is set forward later must not make what runs look younger. */
function earliest(startedAt: () => number): () => number {
  let known = startedAt();
  return () => (known = Math.min(known, startedAt()));
}

/**
 * When the machine started, in milliseconds since 1970. Process ids written down before then say
 * nothing about the processes of today. The clock may have been set since, so leave a margin.
 */
export const machineStartedAt = earliest(() => Date.now() - os.uptime() * 1000);

/** When this process started, in milliseconds since 1970. */
export const ownStartedAt = earliest(() => Date.now() - process.uptime() * 1000);
