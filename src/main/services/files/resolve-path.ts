import { lstat, realpath, stat } from "node:fs/promises";
import { join, relative, sep } from "node:path";
import { isBadSegment, isHiddenSegment } from "../../headless/files/path-segment.ts";

/** A file or folder of a project, where it really lies. */
export interface Place {
  readonly file: string;
  readonly size: number;
  readonly isFolder: boolean;
}

/**
 * Where a path below a project's real folder leads. Null for whatever the user can't see there: what
 * is missing, hidden or no ordinary file, and a link that leaves the project.
 */
export async function resolveBelow(
  root: string,
  segments: readonly string[],
  options: { readonly lastMayBeLink: boolean },
): Promise<Place | null> {
  if (segments.some(isBadSegment)) return null;
  const path = join(root, ...segments);
  try {
    if (!options.lastMayBeLink && (await lstat(path)).isSymbolicLink()) return null;
    const file = await realpath(path);
    const isInside = file === root || file.startsWith(root.endsWith(sep) ? root : root + sep);
    if (!isInside || relative(root, file).split(sep).some(isHiddenSegment)) return null;
    const entry = await stat(file);
    if (!entry.isFile() && !entry.isDirectory()) return null;
    return { file, size: entry.size, isFolder: entry.isDirectory() };
  } catch {
    return null; // Missing, or closed to this user: there is nothing to see either way.
  }
}
