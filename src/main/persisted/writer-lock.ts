import { readFileSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { FileStore } from "@app/core/files/file-store";
import { acquireLockAt, lockHolderAt } from "@app/core/locks/lock-file";
import type { Lock, LockPorts } from "@app/core/locks/lock-file";
import { createProcessProbe, machineStartedAt } from "@app/platform/process-probe";
import type { EventLog } from "@app/shared/log";
import { createNodeFileStore } from "../headless/files/file-store.ts";
import { serialized } from "../headless/files/serialized.ts";

const WRITER_LOCK_FILE = "writer.lock.json";

const WRITER_HOLDERS = ["app", "wake-update"] as const;
export type WriterHolder = (typeof WRITER_HOLDERS)[number];

type GrantKind = "appData" | "project";

/** The right to write the files of one folder, taken through its lock file. */
export interface WriterGrant {
  readonly kind: GrantKind;
  readonly dir: string;
  readonly holder: WriterHolder;
  readonly held: () => boolean;
  readonly release: () => Promise<void>;
}

export type WriterLockResult =
  | { readonly ok: true; readonly grant: WriterGrant }
  | { readonly ok: false; readonly holder: Lock };

interface LockSystem {
  readonly files?: FileStore;
  readonly processes?: LockPorts["processes"];
  readonly clock?: LockPorts["clock"];
}

export interface AttemptOptions extends LockSystem {
  readonly kind: GrantKind;
  readonly holder: WriterHolder;
  readonly dir: string;
  /** The caller holds the folder's single-instance lock: no other app or wake update can live. */
  readonly singleInstance: boolean;
  readonly log?: EventLog;
}

interface LiveGrant {
  readonly lockFile: string;
  readonly lock: Lock;
  /** What the lock file holds as long as it is ours. */
  readonly text: string;
}

/** The grants that this process holds. Only what stands here is one, however alike a value may look. */
const live = new Map<unknown, LiveGrant>();

export const isHeldGrant = (value: unknown): value is WriterGrant => live.has(value);

const MAX_SUPERSEDED = 4;
const RETRY_MS = 100;
const WAITING_LOG_MS = 10_000;

const silent: EventLog = { info: () => {}, warn: () => {} };

function lockFileOf(kind: GrantKind, dir: string): string {
  return kind === "project" ? join(dir, ".team", WRITER_LOCK_FILE) : join(dir, WRITER_LOCK_FILE);
}

/** Who writes the data folder now; null when nobody who lives does. */
export async function currentWriter(dir: string): Promise<string | null> {
  const ports = { files: createNodeFileStore(), processes: createProcessProbe(), machineStartedAt };
  const lock = await lockHolderAt(lockFileOf("appData", resolve(dir)), ports);
  return lock && lock.runId;
}

/** Attempts and releases of one lock file never interleave. */
function inQueueOf<T>(lockFile: string, task: () => Promise<T>): Promise<T> {
  return serialized(`${lockFile}.queue`, task);
}

/** Tries once to take the lock. `own` tells a refusal by a grant of this very process. */
export async function attempt(
  options: AttemptOptions,
): Promise<WriterLockResult & { readonly own: boolean }> {
  const { kind, holder, log = silent, files = createNodeFileStore() } = options;
  const { processes = createProcessProbe(), clock = Date } = options;
  const dir = resolve(options.dir);
  const lockFile = lockFileOf(kind, dir);
  await files.ensureDir(resolve(lockFile, ".."));

  let leftover: number | null = null;
  for (let superseded = 0; ; superseded++) {
    const result = await acquireLockAt(
      lockFile,
      { runId: holder, pid: process.pid },
      {
        files,
        log,
        clock,
        machineStartedAt,
        processes: { isAlive: (pid) => pid !== leftover && processes.isAlive(pid) },
      },
    );
    if (result.ok) {
      const { lock } = result;
      return {
        ok: true,
        grant: grantOf({ kind, holder, dir, lockFile, lock, files, log }),
        own: false,
      };
    }
    const current = result.holder;
    const own = isOwn(current);
    const fields = { kind, holder: current.runId, pid: current.pid };
    const ours = WRITER_HOLDERS.some((name) => name === current.runId);
    if (!options.singleInstance || !ours || own || superseded === MAX_SUPERSEDED) {
      log.warn("writer_lock_refused", fields);
      return { ok: false, holder: current, own };
    }
    // The single-instance lock is ours, so the holder died and its id belongs to a stranger now.
    log.warn("writer_lock_superseded", fields);
    leftover = current.pid;
  }
}

function isOwn(lock: Lock): boolean {
  return Array.from(live.values()).some(
    ({ lock: { runId, pid, startedAt } }) =>
      runId === lock.runId && pid === lock.pid && startedAt === lock.startedAt,
  );
}

interface Taken {
  readonly kind: GrantKind;
  readonly holder: WriterHolder;
  readonly dir: string;
  readonly lockFile: string;
  readonly lock: Lock;
  readonly files: FileStore;
  readonly log: EventLog;
}

function grantOf({ kind, holder, dir, lockFile, lock, files, log }: Taken): WriterGrant {
  const text = `${JSON.stringify(lock)}\n`;
  const grant: WriterGrant = {
    kind,
    holder,
    dir,
    held: () => live.has(grant),
    release: () =>
      inQueueOf(lockFile, async () => {
        if (!live.has(grant)) return;
        if ((await files.readText(lockFile)) !== text) {
          live.delete(grant);
          log.warn("writer_lock_release_skipped", { kind, holder, pid: lock.pid });
          return;
        }
        await files.remove(lockFile);
        live.delete(grant);
        log.info("writer_lock_released", { kind, holder });
      }),
  };
  if (live.size === 0) {
    process.off("exit", releaseAtExit);
    process.on("exit", releaseAtExit);
  }
  live.set(grant, { lockFile, lock, text });
  return grant;
}

/** The process ends now: only calls that finish at once still count. */
function releaseAtExit(): void {
  for (const { lockFile, text } of live.values())
    try {
      if (readFileSync(lockFile, "utf8") === text) rmSync(lockFile);
    } catch {
      // A lock that stays is taken over by the next start.
    }
}

export interface WaitOptions extends LockSystem {
  readonly dir: string;
  readonly holder: WriterHolder;
  readonly log: EventLog;
  readonly sleep?: (ms: number) => Promise<unknown>;
  readonly monotonic?: () => number;
}

/**
 * Takes the data folder's lock, however long another live writer keeps it. Ends without a grant only
 * when this process holds one already. The caller holds the folder's single-instance lock.
 */
export async function waitForWriterLock(options: WaitOptions): Promise<WriterLockResult> {
  const { dir, holder, log, sleep = wait, monotonic = () => performance.now() } = options;
  const { files, processes, clock } = options;
  const quiet: EventLog = {
    info: (event, fields) => log.info(event, fields),
    warn: (event, fields) => {
      if (event !== "writer_lock_refused" && event !== "memory.lock_refused")
        log.warn(event, fields);
    },
  };
  const once = {
    kind: "appData",
    singleInstance: true,
    dir,
    holder,
    log: quiet,
    ...(files && { files }),
    ...(processes && { processes }),
    ...(clock && { clock }),
  } as const;
  const lockFile = lockFileOf("appData", resolve(dir));

  let since: number | null = null;
  let told = 0;
  for (;;) {
    const { own, ...result } = await inQueueOf(lockFile, () => attempt(once));
    if (result.ok) return result;
    const other = { holder: result.holder.runId, pid: result.holder.pid };
    if (own) {
      log.warn("writer_lock_refused", { kind: "appData", ...other });
      return result;
    }
    const now = monotonic();
    if (since === null || now - told >= WAITING_LOG_MS) {
      since ??= now;
      told = now;
      log.info("persisted_writer_waiting", { ...other, waitedMs: Math.round(now - since) });
    }
    await sleep(RETRY_MS);
  }
}
