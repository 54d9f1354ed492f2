import { realpathSync } from "node:fs";
import { join, relative } from "node:path";
import { errorCode, isMissing } from "../../log/error-code.ts";

/**
 * Where a path below a root leads once the operating system opens it: links followed, short names
 * expanded, the case as on disk. Null when nothing is there. `rel` begins with ".." or is absolute
 * when the file lies outside the root: rules about a path are asked about `rel`, not what was given.
 */
export function realUnder(
  root: string,
  path: string,
  realPath: (path: string) => string = realpathSync.native,
): { readonly file: string; readonly rel: string } | null {
  try {
    const file = realPath(join(root, path));
    return { file, rel: relative(realPath(root), file) };
  } catch (error) {
    if (isMissing(error) || errorCode(error) === "ENOTDIR") return null;
    throw error;
  }
}
