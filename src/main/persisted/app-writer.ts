import { setTimeout as wait } from "node:timers/promises";
import type { Logger } from "@app/shared/log";
import { PersistedError } from "@app/shared/persisted/row";
import type { Shell } from "@app/shell/shell";
import { sameFolder } from "../headless/files/same-folder.ts";
import { errorCode } from "../log/error-code.ts";
import { persistedWriter } from "./accepted-grants.ts";
import { setPersistedLog } from "./layer-log.ts";
import { currentWriter, waitForWriterLock } from "./writer-lock.ts";
import type { WriterGrant, WriterHolder } from "./writer-lock.ts";

/** Proof that this process is the only app or wake update of the folder. */
export interface InstanceClaim {
  readonly dir: string;
}

type InstancePorts = Pick<Shell, "claimInstance">;

/** Only what stands here proves anything. */
const claims = new WeakSet<InstanceClaim>();

/** Null when another process has the folder; that one then hears of this start. */
export async function claimInstance(
  dir: string,
  shell: InstancePorts,
  onSecondStart: (argv: readonly string[]) => void = () => {},
): Promise<InstanceClaim | null> {
  if (!(await shell.claimInstance(dir, onSecondStart))) return null;
  const claim = Object.freeze({ dir });
  claims.add(claim);
  return claim;
}

const RETRY_MS = 100;
/** How long a process may hold the folder before its lock tells who it is. */
const UNNAMED_MS = 3_000;

/**
 * As `claimInstance` for the app, which waits for a wake update: that one is over soon, and has no
 * window that the user could get instead.
 */
async function claimForApp(
  ...[dir, shell, onSecondStart]: Parameters<typeof claimInstance>
): Promise<InstanceClaim | null> {
  for (let unnamed = 0; ; await wait(RETRY_MS)) {
    const claim = await claimInstance(dir, shell, onSecondStart);
    if (claim) return claim;
    const writer = await currentWriter(dir);
    if (writer === null ? unnamed > UNNAMED_MS : writer !== "wake-update") return null;
    unnamed = writer === null ? unnamed + RETRY_MS : 0;
  }
}

interface TakeOptions {
  readonly dir: string;
  readonly holder: WriterHolder;
  readonly log: Logger;
  readonly instance: InstanceClaim | null;
}

/** Makes this process the writer of the data folder until it ends. Waits for another live writer. */
export async function takeProcessWriter(options: TakeOptions): Promise<WriterGrant> {
  const { dir, holder, log, instance } = options;
  setPersistedLog(log);
  if (!instance || !claims.has(instance) || !sameFolder(instance.dir, dir)) {
    log.warn("persisted_writer_no_instance", { holder });
    throw new PersistedError("read_only", "-");
  }
  const result = await waitForWriterLock({ dir, holder, log });
  if (!result.ok) throw new PersistedError("read_only", "-");
  persistedWriter(result.grant);
  return result.grant;
}

type AppWriterResult =
  | { readonly ok: true; readonly grant: WriterGrant }
  | { readonly ok: false; readonly code: string };

/** As `takeProcessWriter`, with a failure told by its code. */
async function takeAppWriter(options: TakeOptions): Promise<AppWriterResult> {
  try {
    return { ok: true, grant: await takeProcessWriter(options) };
  } catch (error) {
    const code = errorCode(error);
    options.log.error("persisted_writer_failed", { code });
    return { ok: false, code };
  }
}

export interface AppStart<Log extends Logger> {
  /** The data folder. */
  readonly dir: string;
  readonly shell: Pick<Shell, "claimInstance" | "errorBox" | "quit">;
  readonly openLog: (dir: string) => Log;
  readonly onSecondStart?: (argv: readonly string[]) => void;
  readonly exit?: (code: number) => void;
}

/**
 * The app's way to its files, in the only sound order: first the single instance, then the log, then
 * the right to write. Whoever comes second leaves without a trace.
 */
export async function withAppWriter<Log extends Logger>(
  start: AppStart<Log>,
  onGranted: (log: Log, grant: WriterGrant) => Promise<void> | void,
): Promise<void> {
  const { dir, shell, openLog, onSecondStart, exit = (code) => process.exit(code) } = start;
  const instance = await claimForApp(dir, shell, onSecondStart);
  if (!instance) {
    shell.quit();
    return;
  }
  const log = openLog(dir);
  const result = await takeAppWriter({ dir, holder: "app", log, instance });
  if (!result.ok) {
    await shell.errorBox("", result.code);
    exit(1);
    return;
  }
  await onGranted(log, result.grant);
}

/** How a wake update, which runs without a window, comes to write the data folder. */
export function createWakeWriterPorts(options: {
  readonly dir: string;
  readonly log: Logger;
  readonly shell: Pick<Shell, "claimInstance">;
}) {
  const { dir, log, shell } = options;
  let instance: InstanceClaim | null = null;
  return {
    /** False while the app runs: it does the update itself. */
    async takeLock(): Promise<boolean> {
      instance = await claimInstance(dir, shell);
      return instance !== null;
    },
    /** Throws without a lock taken before. */
    async writer(): Promise<void> {
      await takeProcessWriter({ dir, holder: "wake-update", log, instance });
    },
  };
}
