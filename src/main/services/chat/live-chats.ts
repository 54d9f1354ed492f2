import type { Logger } from "@app/shared/log";
import type { RunHandle } from "@app/shared/runs/adapter";
import { errorName } from "../../log/error-name.ts";
import { chatRefusal } from "./refusal.ts";

/** How many tasks of one project may work at once. */
const PER_PROJECT_MAX = 3;

/** Held by a message to the main task until it is known which one that is. */
const MAIN_PENDING = "\u0001main";

/** A run that goes on in a slot. */
export interface LiveRun {
  readonly id: string;
  readonly handle: RunHandle;
  /** Settles once the run has been finished off. */
  readonly done: Promise<void>;
}

/** One chat at work, from its message on until all that follows its run is done. */
export interface ChatSlot {
  readonly projectId: string;
  /** Null for the app's own chats, and until a message without a task has found its own. */
  taskId: string | null;
  run: LiveRun | null;
  /** Where its run works. */
  folder: string | null;
  /** Another run worked in the same folder at the same time. */
  overlap: boolean;
}

/** Who is at work in the chats: one run a task, and a few a project. */
export interface LiveChats {
  /** Takes a place for a message, or refuses it. The app's own projects have one place each. */
  claim(projectId: string, taskId: string | undefined, internal: boolean): ChatSlot;
  /** The slot belongs to this task from now on. */
  assign(slot: ChatSlot, taskId: string): void;
  workIn(slot: ChatSlot, folder: string): void;
  free(slot: ChatSlot): void;
  all(): readonly ChatSlot[];
  /**
   * Waits for a step on the way to a run. Nothing may begin once the program closes, so each of them is
   * followed by that question.
   */
  step<T>(work: T | Promise<T>): Promise<T>;
  refuseWhenClosing(): void;
  /** Stops every run and waits for its end; nothing starts any more. */
  close(): Promise<void>;
}

const keyOf = (projectId: string, taskId?: string): string =>
  taskId === undefined ? projectId : `${projectId}\u0000${taskId}`;

export function createLiveChats(log: Logger): LiveChats {
  const slots = new Map<string, ChatSlot>();
  let closing = false;
  const all = () => [...slots.values()];

  function drop(slot: ChatSlot): void {
    for (const [key, held] of slots) if (held === slot) slots.delete(key);
  }

  function refuseWhenClosing(): void {
    if (closing) throw chatRefusal("errors.unknown");
  }

  return {
    claim(projectId, taskId, internal) {
      const key = internal ? keyOf(projectId) : keyOf(projectId, taskId ?? MAIN_PENDING);
      if (slots.has(key)) throw chatRefusal("chat.error.busy");
      const others = all().filter((slot) => slot.projectId === projectId);
      if (!internal && others.length >= PER_PROJECT_MAX)
        throw chatRefusal("chat.error.tooManyTasks");
      const slot = { projectId, taskId: taskId ?? null, run: null, folder: null, overlap: false };
      slots.set(key, slot);
      return slot;
    },
    assign(slot, taskId) {
      const key = keyOf(slot.projectId, taskId);
      const holder = slots.get(key);
      if (holder && holder !== slot) throw chatRefusal("chat.error.busy");
      drop(slot);
      slots.set(key, slot);
      slot.taskId = taskId;
    },
    workIn(slot, folder) {
      slot.folder = folder;
      for (const other of all())
        if (other !== slot && other.folder === folder) slot.overlap = other.overlap = true;
    },
    free: drop,
    all,
    async step(work) {
      const value = await work;
      refuseWhenClosing();
      return value;
    },
    refuseWhenClosing,
    async close() {
      closing = true;
      await Promise.all(
        all().map(async ({ run }) => {
          await run?.handle.interrupt().catch((error: unknown) => {
            log.warn("chat_interrupt_failed", { runId: run.id, name: errorName(error) });
          });
          await run?.done;
        }),
      );
    },
  };
}
