/*
 * Checks who may become the writer of a data folder, using real lock files in a temporary folder
 * and a fake shell that grants or refuses the instance claim. Other processes are played by
 * writing their lock by hand, with the parent's process id because that process is alive. Log
 * events, and the exit codes after them, gather in lines, while seen collects error boxes and
 * quits.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { takeProcessWriter, withAppWriter, createWakeWriterPorts } from "./app-writer.ts";
import { waitForWriterLock } from "./writer-lock.ts";
import type { WriterGrant } from "./writer-lock.ts";

let dir = "";
let lockFile = "";
let lines: string[] = [];
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "writer-"));
  lockFile = join(dir, "writer.lock.json");
  lines = [];
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

const line = (event: string, fields = {}) =>
  void lines.push([event, ...Object.values(fields)].join(" "));
const log = { info: line, warn: line, error: line };

const shellOf = (claimed: boolean, seen: string[] = []) => ({
  claimInstance: async () => claimed,
  errorBox: async (_title: string, text: string) => void seen.push(text),
  quit: () => void seen.push("quit"),
});

const lockOf = (runId: string, pid: number, startedAt = new Date().toISOString()) =>
  `${JSON.stringify({ runId, pid, startedAt })}\n`;

/**
 * Gives the grant, or null when the callback never ran. The injected exit only records its code,
 * so the test process lives on, and the codes are added once withAppWriter has returned.
 */
async function startApp(shell = shellOf(true)): Promise<WriterGrant | null> {
  let granted: WriterGrant | null = null;
  const exits: number[] = [];
  await withAppWriter(
    { dir, shell, openLog: () => log, exit: (code) => exits.push(code) },
    (_log, grant) => {
      granted = grant;
    },
  );
  lines.push(...exits.map((code) => `exit ${code}`));
  return granted;
}

test("a second start quits without a trace", async () => {
  const first = lockOf("app", process.ppid);
  writeFileSync(lockFile, first);
  const seen: string[] = [];
  expect(await startApp(shellOf(false, seen))).toBeNull();
  expect([seen, lines, readFileSync(lockFile, "utf8")]).toEqual([["quit"], [], first]);
});

test("a start while a wake update works waits for its end", async () => {
  // Each claim attempt takes one step and succeeds on the fourth. The first finds no lock, which
  // is tolerated for a while; the next two find a wake update, so the app retries instead of
  // quitting.
  const steps = [
    () => {}, // it has the folder, but has not said yet who it is
    () => writeFileSync(lockFile, lockOf("wake-update", process.ppid)),
    () => {},
    () => rmSync(lockFile),
  ];
  const seen: string[] = [];
  const claimInstance = async () => {
    steps.shift()?.();
    return steps.length === 0;
  };
  const grant = await startApp({ ...shellOf(false, seen), claimInstance });
  expect([grant?.holder, seen]).toEqual(["app", []]);
  await grant?.release();
});

test("the app takes over what a dead one left, though a stranger has its process id", async () => {
  writeFileSync(lockFile, lockOf("app", process.ppid));
  const grant = await startApp();
  expect(JSON.parse(readFileSync(lockFile, "utf8"))).toMatchObject({
    runId: "app",
    pid: process.pid,
  });
  expect(lines).toContain(`writer_lock_superseded appData app ${process.ppid}`);

  // A second take in the same process is refused, and the first stays.
  const seen: string[] = [];
  // The claim succeeds here, so it is the lock that refuses: the user gets the code in an error
  // box and the app exits with 1.
  expect(await startApp(shellOf(true, seen))).toBeNull();
  expect([seen, lines.at(-1), grant!.held()]).toEqual([["read_only"], "exit 1", true]);

  await grant!.release();
  expect([existsSync(lockFile), grant!.held()]).toEqual([false, false]);
});

test("waits for a live writer of another name, and tells so now and then", async () => {
  writeFileSync(lockFile, lockOf("backup-tool", process.ppid));
  // The clock starts at 5,000 to show that the log tells the time waited, not the clock's value.
  // The lock goes once the clock passes 26,000, after 21 seconds of waiting: late enough for the
  // line at 20,000 and too early for one at 30,000.
  let now = 5_000;
  const result = await waitForWriterLock({
    dir,
    holder: "app",
    log,
    monotonic: () => now,
    sleep: async (ms) => {
      now += ms * 50;
      if (now > 26_000) rmSync(lockFile, { force: true });
    },
  });
  expect(lines.filter((text) => !text.startsWith("memory."))).toEqual(
    [0, 10_000, 20_000].map((ms) => `persisted_writer_waiting backup-tool ${process.ppid} ${ms}`),
  );
  if (!result.ok) throw new Error("refused");

  // Whoever replaced the lock meanwhile keeps it.
  writeFileSync(lockFile, lockOf("other", process.ppid));
  // Release leaves a lock file that now names somebody else, but the grant itself still ends.
  await result.grant.release();
  expect(lines.at(-1)).toBe(`writer_lock_release_skipped appData app ${process.pid}`);
  expect([existsSync(lockFile), result.grant.held()]).toEqual([true, false]);
});

test("nobody writes without having claimed this very folder", async () => {
  const wake = createWakeWriterPorts({ dir, log, shell: shellOf(false) });
  expect(await wake.takeLock()).toBe(false);
  await expect(wake.writer()).rejects.toMatchObject({ code: "read_only", row: "-" });
  // It has the shape of a claim and the right folder, but claims are recognised by object
  // identity, so a copy proves nothing. The refusal comes before any lock is taken, hence no lock
  // file.
  const forged = { dir, holder: "app", log, instance: { dir } } as const;
  await expect(takeProcessWriter(forged)).rejects.toMatchObject({ code: "read_only" });
  expect(existsSync(lockFile)).toBe(false);
});
