import { readdirSync, readFileSync, readlinkSync } from "node:fs";
import path from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { machineStartedAt } from "../process-probe.ts";

interface ProcessRow {
  readonly pid: number;
  readonly parent: number;
  readonly session: number;
  /** Ticks since the machine's start: with the id, what makes a process unique. */
  readonly started: string;
  readonly ended: boolean;
}

const GONE_WITHIN_MS = 2_000;
const LOOK_EVERY_MS = 10;

/**
 * Ends a process with everything that it started; answers whether all of it is gone. The tree is
 * found by parent ids, because some tools give each command a session of its own, and by the
 * root's session, which a child keeps when its parent dies.
 */
export const endTree = (root: number): Promise<boolean> =>
  endAll((row) => row.pid === root || row.session === root);

/** Where a process writes its output, by the system's own name for it. */
export function outputOf(pid: number): string | null {
  try {
    return readlinkSync(`/proc/${pid}/fd/1`);
  } catch {
    return null;
  }
}

/**
 * Ends whatever still holds an output, with everything that it started: what a dead process leaves
 * behind belongs to no tree any more, but a pipe is never taken for another.
 */
export const endHolders = (output: string): Promise<boolean> =>
  endAll((row) => openFiles(row.pid).includes(output));

async function endAll(isRoot: (row: ProcessRow) => boolean): Promise<boolean> {
  const tree = freezeTree(isRoot);
  // From the leaves: an interrupted kill leaves a tree that can still be found from its root.
  for (const { pid } of tree.toReversed()) signal(pid, "SIGKILL");
  for (const deadline = performance.now() + GONE_WITHIN_MS; ; await sleep(LOOK_EVERY_MS)) {
    if (tree.every(isGone)) return true;
    if (performance.now() > deadline) return false;
  }
}

/** Stops the tree from its root down, so that nothing in it can start another child meanwhile. */
function freezeTree(isRoot: (row: ProcessRow) => boolean): ProcessRow[] {
  const tree = new Map<number, ProcessRow>();
  for (;;) {
    const found = listProcesses().filter(
      (row) => !row.ended && !tree.has(row.pid) && (tree.has(row.parent) || isRoot(row)),
    );
    if (found.length === 0) return [...tree.values()];
    for (const row of found) {
      signal(row.pid, "SIGSTOP");
      tree.set(row.pid, row);
    }
  }
}

function signal(pid: number, name: NodeJS.Signals): void {
  try {
    process.kill(pid, name);
  } catch {
    // ended already, or not ours to touch: the look at what is left tells
  }
}

const isGone = (row: ProcessRow): boolean => {
  const now = readProcess(row.pid);
  return now === null || now.ended || now.started !== row.started;
};

const listProcesses = (): ProcessRow[] =>
  readdirSync("/proc").flatMap((name) => (/^\d+$/.test(name) ? (readProcess(+name) ?? []) : []));

function openFiles(pid: number): string[] {
  try {
    const folder = `/proc/${pid}/fd`;
    return readdirSync(folder).map((name) => readlinkSync(path.posix.join(folder, name)));
  } catch {
    return []; // ended, or another user's process
  }
}

function readProcess(pid: number): ProcessRow | null {
  let stat: string;
  try {
    stat = readFileSync(`/proc/${pid}/stat`, "utf8");
  } catch {
    return null; // ended since its id was read
  }
  // The program's name stands in parentheses and may hold anything.
  const fields = stat.slice(stat.lastIndexOf(")") + 2).split(" ");
  const [state = "", parent = "", , session = ""] = fields;
  return {
    pid,
    parent: Number(parent),
    session: Number(session),
    started: fields[19] ?? "",
    ended: state === "Z" || state === "X",
  };
}

/**
 * The names of the program that a process runs, or null when there is no such process. A script runs
 * under its interpreter's name, and a link under that of its target: the words it was started with
 * say more.
 */
export function imagesOf(pid: number): readonly string[] | null {
  if (readProcess(pid)?.ended !== false) return null;
  try {
    const exe = readlinkSync(`/proc/${pid}/exe`).replace(/ \(deleted\)$/, "");
    const words = readFileSync(`/proc/${pid}/cmdline`, "utf8").split("\0", 2);
    return [exe, ...words].map((file) => path.posix.basename(file));
  } catch {
    return []; // another user's process: no name that anybody expects
  }
}

const TICK_MS = 10;

export function startedAt(pid: number): number | null {
  const row = readProcess(pid);
  return row === null || row.ended ? null : machineStartedAt() + Number(row.started) * TICK_MS;
}
