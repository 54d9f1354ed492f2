import { basename, resolve, dirname } from "node:path";
import type { UnreadableFileView } from "@app/shared/ipc/app";
import type { EventLog } from "@app/shared/log";
import type { UnreadableReason } from "@app/shared/persisted/row";
import { errorCode } from "../log/error-code.ts";

interface UnreadableFile {
  /** From 1, in the order of the first reports. */
  readonly id: number;
  readonly file: string;
  readonly reason: UnreadableReason;
}

/** One per process: a file stays listed until the process ends, even when it is mended meanwhile. */
const files = new Map<string, UnreadableFile>();
const listeners = new Set<() => void>();
let processLog: EventLog | undefined;

/** The log of reports that bring none of their own. */
export function setUnreadableLog(log: EventLog): void {
  processLog = log;
}

/** Lists a file that cannot be read, once; the first reason stays. */
export function reportUnreadable(
  file: string,
  reason: UnreadableReason,
  log: EventLog | undefined = processLog,
): void {
  const key = resolve(file).toLowerCase();
  if (files.has(key)) return;
  files.set(key, { id: files.size + 1, file, reason });
  log?.warn("persisted_unreadable", { name: basename(file), reason });
  for (const listener of Array.from(listeners)) listener();
}

export function unreadableFiles(): readonly UnreadableFile[] {
  return Array.from(files.values());
}

/** Calls the listener after each new report; answers how to stop that. */
export function onUnreadable(listener: () => void): () => void {
  // A wrapper of its own, so that one function subscribed twice is called twice.
  const own = () => listener();
  listeners.add(own);
  return () => void listeners.delete(own);
}

/** As many as an answer may carry. */
const SHOWN_MAX = 1_000;

/** The page's list of damaged files. It gets names and ids; the paths stay here. */
export function createUnreadableHandlers(ports: {
  /** True when the folder was opened. */
  readonly openPath: (dir: string) => Promise<boolean>;
}) {
  return {
    "app.unreadable": () => ({ files: unreadableFiles().slice(0, SHOWN_MAX).map(viewOf) }),

    "app.openUnreadableFolder": async ({ id }: { readonly id: number }) => {
      const entry = unreadableFiles().find((known) => known.id === id);
      if (!entry) return { opened: false };
      try {
        return { opened: await ports.openPath(dirname(entry.file)) };
      } catch (error) {
        processLog?.warn("unreadable_open_failed", { id, code: errorCode(error) });
        return { opened: false };
      }
    },
  };
}

function viewOf({ id, file, reason }: UnreadableFile): UnreadableFileView {
  const dir = dirname(file);
  // The root of a drive has no name of its own.
  const folder = basename(dir) || dir.replaceAll(/[\\/]/g, "");
  return { id, name: basename(file), folder, reason };
}
