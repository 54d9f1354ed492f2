import { randomBytes } from "node:crypto";
import { mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { errorCode } from "../../log/error-code.ts";

/** Writes a flushed temporary file beside the target, lets `place` use it, and leaves none behind. */
export function throughTempSync<T>(file: string, text: string, place: (temp: string) => T): T {
  const temp = `${file}.tmp-${process.pid}-${randomBytes(4).toString("hex")}`;
  try {
    writeFileSync(temp, text, { flag: "wx", flush: true });
    return place(temp);
  } finally {
    try {
      withRetry(() => rmSync(temp, { force: true }));
    } catch {
      // The outcome is decided by now: a temporary file that cannot go must not turn it around.
    }
  }
}

/** Replaces a file whole, before it returns: a reader finds the old text or the new one. */
export function writeAtomic(file: string, text: string): void {
  mkdirSync(dirname(file), { recursive: true });
  throughTempSync(file, text, (temp) => withRetry(() => renameSync(temp, file)));
}

/** What Windows answers while a virus scanner or another program holds a file open. */
const TRANSIENT: ReadonlySet<string> = new Set(["EBUSY", "EPERM", "EACCES"]);

const ATTEMPTS = 5;
const PAUSE_MS = 50;

const idle = new Int32Array(new SharedArrayBuffer(4));
const pauseThread = (ms: number) => void Atomics.wait(idle, 0, 0, ms);

/** Tries a file call again while the file is held. It stops the whole thread, 200 ms at most. */
export function withRetry<T>(call: () => T, pause: (ms: number) => void = pauseThread): T {
  for (let attempt = 1; ; attempt++) {
    try {
      return call();
    } catch (error) {
      if (attempt === ATTEMPTS || !TRANSIENT.has(errorCode(error))) throw error;
      pause(PAUSE_MS);
    }
  }
}
