import { access, rename, rm, writeFile } from "node:fs/promises";
import { errorCode } from "../log/error-code.ts";
import { throughTemp } from "../headless/files/atomic-write.ts";
import type { PersistedFile } from "./persisted-file.ts";

const ASIDE_NAMES = 100;

/**
 * Keeps a file as it was at an old version, before its upgraded form replaces it. The first backup of
 * each version stays for good. It is complete or absent, never partial.
 */
export async function backup(file: PersistedFile, from: number, bytes: Buffer): Promise<void> {
  const target = `${file.path}.v${from}.bak`;
  if (await exists(target)) return;
  await throughTemp(file.path, bytes, async (temp) => {
    await file.reached("backup_temp");
    await rename(temp, target);
    await file.reached("backup_done");
  });
}

async function exists(path: string): Promise<boolean> {
  try {
    await access(path);
    return true;
  } catch {
    return false; // If it is there but closed to us, the rename tells.
  }
}

/** Moves a damaged file that can be made again out of the way. False when it is still there. */
export async function moveAside(file: PersistedFile, bytes: Buffer): Promise<boolean> {
  const { path, name, log, now } = file;
  const base = `${path}.broken-${now()}`;
  const failed = (code: string) => {
    log.warn("persisted_move_failed", { name, code });
    return false;
  };
  for (let n = 0; n < ASIDE_NAMES; n++) {
    const aside = n === 0 ? base : `${base}-${n}`;
    try {
      await writeFile(aside, bytes, { flag: "wx", flush: true });
    } catch (error) {
      if (errorCode(error) === "EEXIST") continue;
      await rm(aside, { force: true }).catch(() => undefined); // half a copy, if any
      return failed(errorCode(error));
    }
    try {
      await rm(path, { force: true });
      return true;
    } catch (error) {
      return failed(errorCode(error));
    }
  }
  return failed("EEXIST");
}
