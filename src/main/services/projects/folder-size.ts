import { lstat, readdir } from "node:fs/promises";
import { join } from "node:path";

export const BIG_FOLDER = { files: 20_000, bytes: 2 * 1024 ** 3, giveUpMs: 2_000 };

const AT_ONCE = 64;
const UNCOUNTED: ReadonlySet<string> = new Set([".git", "node_modules"]);

/**
 * Whether save points of this folder would take long. Somebody waits for the answer, so a folder that
 * takes too long to count goes as not big; what can't be looked at does not count.
 */
export async function isBigFolder(folder: string, limits = BIG_FOLDER): Promise<boolean> {
  const deadline = performance.now() + limits.giveUpMs;
  const isLate = () => performance.now() > deadline;
  const folders = [folder];
  let files = 0;
  let bytes = 0;
  while (folders.length > 0) {
    if (isLate()) return false;
    const current = folders.pop()!;
    const names = (await readdir(current).catch(() => [])).filter((name) => !UNCOUNTED.has(name));
    for (let at = 0; at < names.length; at += AT_ONCE) {
      if (isLate()) return false;
      const paths = names.slice(at, at + AT_ONCE).map((name) => join(current, name));
      const entries = await Promise.all(paths.map((path) => lstat(path).catch(() => null)));
      for (const [index, entry] of entries.entries()) {
        if (entry?.isDirectory()) folders.push(paths[index]!);
        if (!entry?.isFile()) continue;
        files += 1;
        bytes += entry.size;
      }
      if (files > limits.files || bytes > limits.bytes) return true;
    }
  }
  return false;
}
