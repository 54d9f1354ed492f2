import { readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import type { Logger } from "@app/shared/log";
import { errorCode, isMissing } from "../../log/error-code.ts";

/** A temporary file of an atomic write to a JSON file. */
const ATOMIC_TMP_PATTERN = /^.+\.json\.[0-9a-f]{12}\.tmp$/s;

/** Removes what a process that died in the middle of a write left directly in a folder. */
export async function sweepAtomicTemps(
  dir: string,
  fs: { readonly readdir: typeof readdir; readonly rm: typeof rm } = { readdir, rm },
): Promise<{ readonly removed: number; readonly failed: number }> {
  let removed = 0;
  let failed = 0;
  for (const entry of await entriesOf(dir, fs.readdir)) {
    if (!entry.isFile() || !ATOMIC_TMP_PATTERN.test(entry.name)) continue;
    try {
      await fs.rm(join(dir, entry.name));
      removed++;
    } catch {
      failed++;
    }
  }
  return { removed, failed };
}

async function entriesOf(dir: string, list: typeof readdir) {
  try {
    return await list(dir, { withFileTypes: true });
  } catch (error) {
    if (isMissing(error)) return [];
    throw error;
  }
}

/** For the start: only once this process alone writes the folder. Never fails. */
export async function sweepAtomicTempsLogged(dir: string, log: Logger): Promise<void> {
  try {
    const { removed, failed } = await sweepAtomicTemps(dir);
    if (removed + failed > 0) log.info("atomic_tmp_swept", { removed, failed });
  } catch (error) {
    log.warn("atomic_tmp_sweep_failed", { code: errorCode(error) });
  }
}
