import path from "node:path";
import type { FileQueries } from "./files.ts";

/**
 * A Windows disk for tests: the files on it, with their folders, and folders that lead elsewhere.
 * Names are found in any case.
 */
export function fakeDisk(
  files: readonly string[],
  junctions: Readonly<Record<string, string>> = {},
): FileQueries {
  const fold = (file: string): string => path.win32.normalize(file).toLowerCase();
  const follow = (file: string): string => {
    for (const [from, to] of Object.entries(junctions))
      if (fold(`${file}\\`).startsWith(fold(`${from}\\`)))
        return follow(to + file.slice(from.length));
    return file;
  };
  const known = files.map(fold);
  const isFile = (file: string): boolean => known.includes(fold(follow(file)));
  const isDir = (folder: string): boolean => {
    const inside = fold(`${follow(folder)}\\`);
    return known.some((file) => file.startsWith(inside));
  };
  const exists = (file: string): boolean => isFile(file) || isDir(file);
  return {
    exists,
    isFile,
    isDir,
    isFileOrAlias: isFile,
    realPath: (file) => (exists(file) ? follow(file) : null),
  };
}
