import { createHash } from "node:crypto";
import type { Hash } from "node:crypto";
import { fstatSync } from "node:fs";
import type { BigIntStats } from "node:fs";
import { mkdir, open, stat, truncate } from "node:fs/promises";
import type { FileHandle } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import { isMissing } from "../log/error-code.ts";
import { readBytes } from "./file-bytes.ts";
import type { Rev } from "./file-bytes.ts";

/** What is known of a file that grew by our last append. */
interface Tail {
  /** Tells whether the file is still as we left it. */
  readonly stamp: string;
  /** The digest of all bytes so far, open for more. */
  readonly digest: Hash;
  readonly finalNL: boolean;
}

/** By path, the one that rested longest first. */
const tails = new Map<string, Tail>();
const TAILS_MAX = 64;

const stampOf = ({ ino, size, mtimeNs }: BigIntStats) => `${ino}:${size}:${mtimeNs}`;

/**
 * Adds a line to a file and answers the digest of the whole. The digest goes on from where the last
 * append left it, so a long history costs no more than a short one; only a file that somebody else
 * changed is read again. An append that fails halfway is taken back.
 */
export async function appendLine(path: string, text: string): Promise<Rev> {
  const key = resolve(path);
  const file = await openToAppend(path);
  let tail: Tail;
  let added: string;
  try {
    const before = fstatSync(file.fd, { bigint: true });
    const known = tails.get(key);
    tails.delete(key);
    tail = known?.stamp === stampOf(before) ? known : await readTail(path);
    // A file without a final line feed stays one: somebody, or a broken write, left it so.
    added = tail.finalNL ? `${text}\n` : `\n${text}`;
    try {
      await file.appendFile(added);
    } catch (error) {
      await truncate(path, Number(before.size)).catch(() => undefined); // The full disk is what counts.
      throw error;
    }
  } finally {
    await file.close();
  }
  const { digest, finalNL } = tail;
  digest.update(added);
  // Some systems settle the time of a change only once the file is closed.
  const after = await stat(path, { bigint: true }).catch(() => null);
  if (after) remember(key, { stamp: stampOf(after), digest, finalNL });
  return digest.copy().digest("hex");
}

async function openToAppend(path: string): Promise<FileHandle> {
  try {
    return await open(path, "a");
  } catch (error) {
    if (!isMissing(error)) throw error;
    await mkdir(dirname(path), { recursive: true });
    return open(path, "a");
  }
}

async function readTail(path: string): Promise<Tail> {
  const bytes = (await readBytes(path)) ?? Buffer.alloc(0);
  const finalNL = bytes.length === 0 || bytes.at(-1) === 10;
  return { stamp: "", digest: createHash("sha256").update(bytes), finalNL };
}

function remember(key: string, tail: Tail): void {
  tails.set(key, tail);
  if (tails.size <= TAILS_MAX) return;
  const [oldest] = tails.keys();
  if (oldest !== undefined) tails.delete(oldest);
}
