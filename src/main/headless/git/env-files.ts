import { isEnvFile } from "@app/core/files/project-paths";
import { realUnder } from "../files/real-path.ts";

/** The paths that a save point would take in, of `git status --porcelain=v1 -z`. */
export function pathsToSave(status: string): readonly string[] {
  const entries = status.split("\0");
  const paths: string[] = [];
  for (let at = 0; at < entries.length; at++) {
    const entry = entries[at]!;
    if (entry.length < 4) continue;
    const [staged, inFolder] = [entry[0]!, entry[1]!];
    if (!isGone(staged, inFolder)) paths.push(entry.slice(3));
    if (staged === "R" || staged === "C") at++; // the old name follows as an entry of its own
  }
  return paths;
}

/** A deletion takes a file out of the save point: it must not count as one that comes in. */
const isGone = (staged: string, inFolder: string): boolean =>
  (inFolder === "D" && staged !== "U") || (staged === "D" && inFolder === " ");

/** Asked of the name that git prints and of the file that it leads to: a link can hide either. */
export function leadsToEnvFile(
  root: string,
  path: string,
  realPath?: (path: string) => string,
): boolean {
  return isEnvFile(path) || isEnvFile(realUnder(root, path, realPath)?.rel ?? "");
}
