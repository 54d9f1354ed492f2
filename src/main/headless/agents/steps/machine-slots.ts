import { randomBytes } from "node:crypto";
import { rename } from "node:fs/promises";
import { setTimeout as pause } from "node:timers/promises";
import type { FileStore } from "@app/core/files/file-store";
import { isWholeBetween, parseRecord } from "@app/shared/foreign-json";
import type { Adapter } from "@app/shared/runs/adapter";
import { withSteps } from "./run-steps.ts";
import type { RunStep } from "./run-steps.ts";

export interface MachineSlot {
  release(): Promise<void>;
}

/** The runs that the whole computer can bear at once, whichever process they belong to. */
export interface MachineSlots {
  /** Null when all are taken. */
  tryAcquire(): Promise<MachineSlot | null>;
  /** Waits for one; null as soon as it is cancelled. */
  acquire(cancelled: () => boolean): Promise<MachineSlot | null>;
  /** For the program's start: what an earlier one left behind holds nobody up. */
  clear(): Promise<void>;
}

export interface MachineSlotsDeps {
  readonly dir: string;
  readonly files: FileStore;
  readonly isAlive: (pid: number) => boolean;
  readonly max?: number;
  readonly pid?: number;
  readonly pollMs?: number;
}

/** Null when the file names nobody, or only half of it was written. */
function ownerOf(text: string): number | null {
  const pid = parseRecord(text)?.pid;
  return isWholeBetween(pid, 1, Infinity) ? pid : null;
}

export function createMachineSlots(deps: MachineSlotsDeps): MachineSlots {
  const { dir, files, isAlive, max = 2, pid = process.pid, pollMs = 500 } = deps;
  const content = `${JSON.stringify({ pid })}\n`;
  const slots = Array.from({ length: max }, (_, n) => files.join(dir, `slot-${n}.lock`));
  let ready: Promise<unknown> = Promise.resolve();

  async function take(file: string): Promise<boolean> {
    if (await files.createExclusive(file, content)) return true;
    const text = await files.readText(file);
    if (text === null) return files.createExclusive(file, content);
    const owner = ownerOf(text);
    if (owner !== null && (owner === pid || isAlive(owner))) return false;
    return (await removeStale(file, text)) && files.createExclusive(file, content);
  }

  /** Of several processes that see the same leftover only one can move it away. */
  async function removeStale(file: string, text: string): Promise<boolean> {
    const aside = `${file}.${pid}.${randomBytes(4).toString("hex")}.stale`;
    try {
      await rename(file, aside);
    } catch {
      return false; // Another process was faster, or has it open: it is tried again.
    }
    const moved = await files.readText(aside);
    await files.remove(aside);
    if (moved === text) return true;
    // Somebody had taken the slot in between: it is theirs.
    if (moved !== null) await files.createExclusive(file, moved);
    return false;
  }

  async function tryAcquire(): Promise<MachineSlot | null> {
    await ready;
    await files.ensureDir(dir);
    for (const file of slots) if (await take(file)) return slotOf(file);
    return null;
  }

  function slotOf(file: string): MachineSlot {
    let released: Promise<void> | null = null;
    return { release: () => (released ??= files.remove(file)) };
  }

  return {
    tryAcquire,
    async acquire(cancelled) {
      while (!cancelled()) {
        const slot = await tryAcquire();
        if (slot && !cancelled()) return slot;
        if (slot) await slot.release();
        else await pause(pollMs);
      }
      return null;
    },
    clear() {
      const cleared = Promise.all(slots.map((file) => files.remove(file)));
      // A file that stays is judged by its owner, like any other.
      ready = cleared.catch(() => undefined);
      return cleared.then(() => undefined);
    },
  };
}

/** Has a run of Antigravity wait until the computer can bear it. */
export const waitForSlot =
  (slots: MachineSlots): RunStep =>
  async (options, run) => {
    if (options.provider !== "antigravity") return options;
    const slot = await slots.acquire(run.interrupted);
    // The run has ended as it has: a slot that cannot be freed now is free after the next start.
    run.atEnd(() => slot?.release().catch(() => {}));
    return options;
  };

export const withMachineSlots = (adapter: Adapter, slots: MachineSlots): Adapter =>
  withSteps(adapter, waitForSlot(slots));
