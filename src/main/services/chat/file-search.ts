/*
 * Searches a folder tree for files whose path holds the query, in any letter case. The walk goes
 * depth first and shares its counter and two result lists across all levels, so a limit reached
 * deep down also ends the levels above. Unreadable folders count as empty, and links are not
 * followed.
 */
import { lstat, readdir } from "node:fs/promises";
import path from "node:path";

const MAX_ROWS = 30;
const MAX_VISITED = 5_000;
const MAX_DEPTH = 8;
const MAX_PATH = 1_024;
const SKIPPED: ReadonlySet<string> = new Set(["node_modules"]);

/** The files of a folder that a few typed letters name, those with the letters in their own name first. */
export async function listFiles(root: string, query: string): Promise<readonly string[]> {
  const needle = query.toLowerCase();
  const byName: string[] = [];
  const byPath: string[] = [];
  let visited = 0;
  // Hits in the path alone never end the walk, because a name hit found later goes before them.
  const isEnough = () => visited > MAX_VISITED || byName.length >= MAX_ROWS;

  async function walk(folder: string, parent: string, depth: number): Promise<void> {
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      visited += 1;
      if (isEnough()) return;
      const { name } = entry;
      const file = `${parent}${name}`;
      if (name.startsWith(".") || file.length > MAX_PATH) continue;
      if (entry.isDirectory()) {
        // The extra 1 is for the slash: a folder path of 1,022 characters still leaves room for a
        // one-letter name.
        const isOpen = depth < MAX_DEPTH && !SKIPPED.has(name) && file.length + 1 < MAX_PATH;
        if (isOpen) await walk(path.join(folder, name), `${file}/`, depth + 1);
      } else if (entry.isFile() && file.toLowerCase().includes(needle))
        (name.toLowerCase().includes(needle) ? byName : byPath).push(file);
    }
  }

  const isFolder = await lstat(root).then(
    (found) => found.isDirectory(),
    () => false,
  );
  if (isFolder) await walk(root, "", 0);
  return [...byName.toSorted(), ...byPath.toSorted()].slice(0, MAX_ROWS);
}
