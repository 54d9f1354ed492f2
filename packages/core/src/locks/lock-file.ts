import { parseRecord, recordOf } from "@app/shared/foreign-json";
import type { EventLog } from "@app/shared/log";
import type { FileStore } from "../files/file-store.ts";

/** Who holds a lock: one line of JSON in the lock file. */
export interface Lock {
  readonly runId: string;
  readonly pid: number;
  readonly startedAt: string;
}

export type LockOwner = Pick<Lock, "runId" | "pid">;

export interface LockPorts {
  readonly files: FileStore;
  readonly processes: {
    readonly isAlive: (pid: number) => boolean;
    /** In milliseconds since 1970; null when nobody can tell. */
    readonly startedAt?: (pid: number) => Promise<number | null>;
  };
  readonly clock: { readonly now: () => number };
  /** In milliseconds since 1970. Process ids written down before then may name strangers now. */
  readonly machineStartedAt: () => number;
  readonly log: EventLog;
}

/** What tells whether a lock's holder lives. */
type HolderPorts = Pick<LockPorts, "files" | "processes" | "machineStartedAt">;

export type LockResult =
  | { readonly ok: true; readonly lock: Lock; readonly release: () => Promise<void> }
  | { readonly ok: false; readonly holder: Lock };

/** Stands for a holder whose file cannot be read as a lock. */
const UNKNOWN_HOLDER: Lock = { runId: "unknown", pid: -1, startedAt: "" };

const CLAIMS = 4;

/** The clock may have been set since the machine, or the process, started. */
const START_MARGIN_MS = 60_000;

export function parseLock(text: string | null): Lock | null {
  const { runId, pid, startedAt } = recordOf(parseRecord(text));
  if (typeof runId !== "string" || !isWhole(pid) || typeof startedAt !== "string") return null;
  return { runId, pid, startedAt };
}

const isWhole = (value: unknown): value is number => Number.isInteger(value);

/**
 * Takes the lock file for its owner, or names who holds it. A live holder keeps its lock however old
 * it is. A lock whose process is gone is taken over through claim files, named after the stale text,
 * so that of several processes that see the same leftover only one replaces it.
 */
export async function acquireLockAt(
  path: string,
  owner: LockOwner,
  ports: LockPorts,
  beforeClaim?: () => Promise<void>,
): Promise<LockResult> {
  const { files, log } = ports;
  const lock: Lock = {
    runId: owner.runId,
    pid: owner.pid,
    startedAt: new Date(ports.clock.now()).toISOString(),
  };
  const text = `${JSON.stringify(lock)}\n`;
  const create = () => files.createExclusive(path, text);
  const granted = (): LockResult => ({ ok: true, lock, release: releaseOf(path, lock, ports) });
  const refused = async (known?: Lock): Promise<LockResult> => {
    const holder = known ?? parseLock(await files.readText(path)) ?? UNKNOWN_HOLDER;
    log.warn("memory.lock_refused", {
      runId: lock.runId,
      holderRunId: holder.runId,
      holderPid: holder.pid,
    });
    return { ok: false, holder };
  };

  if (await create()) {
    log.info("memory.lock_taken", { runId: lock.runId, pid: lock.pid });
    return granted();
  }
  const stale = await files.readText(path);
  if (stale === null) return (await create()) ? granted() : refused();
  const holder = parseLock(stale);
  if (holder && (await holds(holder.pid, holder.startedAt, ports))) return refused(holder);

  await beforeClaim?.();
  const deadClaims: string[] = [];
  for (let n = 0; n < CLAIMS; n++) {
    const claim = `${path}.takeover-${hashOf(stale)}-${n}`;
    if (!(await files.createExclusive(claim, text))) {
      const { pid, startedAt } = recordOf(parseRecord(await files.readText(claim)));
      if (isWhole(pid) && (await holds(pid, String(startedAt), ports))) return refused();
      deadClaims.push(claim);
      continue;
    }
    try {
      // Somebody else may have finished a takeover between our first look and our claim.
      if ((await files.readText(path)) !== stale) return (await create()) ? granted() : refused();
      await files.remove(path);
      if (!(await create())) return refused();
      log.warn("memory.lock_takeover", {
        runId: lock.runId,
        staleRunId: holder?.runId,
        stalePid: holder?.pid,
        reason: holder ? "pid_gone" : "corrupt",
      });
      for (const dead of deadClaims) await removeClaim(dead, ports);
      return granted();
    } finally {
      await removeClaim(claim, ports);
    }
  }
  return refused();
}

/** Who holds the lock file now; null when it is free, or left by a process that is gone. */
export async function lockHolderAt(path: string, ports: HolderPorts): Promise<Lock | null> {
  const lock = parseLock(await ports.files.readText(path));
  return lock && (await holds(lock.pid, lock.startedAt, ports)) ? lock : null;
}

/** Whether the process that a record names lives, and can be the one that wrote the record. */
async function holds(pid: number, startedAt: string, ports: HolderPorts): Promise<boolean> {
  const { processes, machineStartedAt } = ports;
  const isBefore = (start: number): boolean => Date.parse(startedAt) < start - START_MARGIN_MS;
  if (isBefore(machineStartedAt()) || !processes.isAlive(pid)) return false;
  // The system gives the ids of ended processes to others.
  const start = await processes.startedAt?.(pid).catch(() => null);
  return typeof start !== "number" || !isBefore(start);
}

/** The lock is decided by now; a claim file that stays behind is in nobody's way. */
async function removeClaim(claim: string, { files, log }: LockPorts): Promise<void> {
  try {
    await files.remove(claim);
  } catch {
    log.warn("memory.lock_claim_left");
  }
}

function releaseOf(path: string, lock: Lock, { files, log }: LockPorts): () => Promise<void> {
  const drop = async () => {
    const current = parseLock(await files.readText(path));
    if (current?.runId !== lock.runId) {
      log.warn("memory.lock_release_skipped", {
        runId: lock.runId,
        holderRunId: current?.runId,
      });
      return;
    }
    await files.remove(path);
    log.info("memory.lock_released", { runId: lock.runId });
  };
  let released: Promise<void> | null = null;
  return () => {
    released ??= drop().catch((error: unknown) => {
      released = null; // The file is still there: the next call tries again.
      throw error;
    });
    return released;
  };
}

/** 32-bit FNV-1a over the UTF-16 units, so that every process finds the same claim names. */
function hashOf(text: string): string {
  let hash = 2_166_136_261;
  for (let at = 0; at < text.length; at++)
    hash = Math.imul(hash ^ text.charCodeAt(at), 16_777_619) >>> 0;
  return hash.toString(16).padStart(8, "0");
}
