import { randomBytes } from "node:crypto";
import { mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { withRetry } from "./retry.ts";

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
