import { randomBytes } from "node:crypto";
import { mkdir, rename, rm, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { errorCode } from "../../log/error-code.ts";

/** The waits before each new attempt at a rename. */
export const RENAME_RETRY_MS = [10, 20, 40, 80, 160, 320, 640, 1_000] as const;

/** What Windows answers while a virus scanner or another program holds the file open. */
const RENAME_RETRY_CODES: ReadonlySet<string> = new Set(["EPERM", "EACCES", "EBUSY"]);

export interface RenameSystem {
  readonly platform: string;
  rename(from: string, to: string): Promise<void>;
  wait(ms: number): Promise<unknown>;
}

const thisSystem: RenameSystem = { platform: process.platform, rename, wait };

/** Moves a file over another one; on Windows it waits a little for a file that is held open. */
export async function renameRetrying(
  from: string,
  to: string,
  system: RenameSystem = thisSystem,
): Promise<void> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await system.rename(from, to);
    } catch (error) {
      const pause = RENAME_RETRY_MS[attempt];
      const held = system.platform === "win32" && RENAME_RETRY_CODES.has(errorCode(error));
      if (!held || pause === undefined) throw error;
      await system.wait(pause);
    }
  }
}

/**
 * Writes the content to a temporary file beside the target, flushes it to the disk and hands it to
 * `place`, which puts it where it belongs. Whatever happens, no temporary file stays.
 */
export async function throughTemp<T>(
  file: string,
  content: string | Uint8Array,
  place: (temp: string) => Promise<T>,
): Promise<T> {
  const temp = `${file}.${randomBytes(6).toString("hex")}.tmp`;
  try {
    await writeFile(temp, content, { flag: "wx", flush: true });
    return await place(temp);
  } finally {
    // The outcome is decided by now: a temporary file that cannot go must not turn it around.
    await rm(temp, { force: true }).catch(() => undefined);
  }
}

/** Replaces a file whole: whoever reads it, and whatever stops us, it holds the old content or the new. */
export async function writeTextAtomic(
  file: string,
  content: string | Uint8Array,
  options: { readonly mkdir?: boolean } = {},
): Promise<void> {
  if (options.mkdir !== false) await mkdir(dirname(file), { recursive: true });
  await throughTemp(file, content, (temp) => renameRetrying(temp, file));
}

/** The form of every JSON file that we keep. */
export function jsonText(value: unknown): string {
  return `${JSON.stringify(value, null, 2)}\n`;
}

export async function writeJsonAtomic(file: string, value: unknown): Promise<void> {
  await writeTextAtomic(file, jsonText(value));
}

/** For a file whose folder must be there already: one that was removed is not made again. */
export async function writeJsonInFolder(file: string, value: unknown): Promise<void> {
  await writeTextAtomic(file, jsonText(value), { mkdir: false });
}
