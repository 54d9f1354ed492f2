import { setImmediate as othersTurn } from "node:timers/promises";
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

/** A look at this many files takes a few milliseconds. */
const AT_ONCE = 100;

/**
 * Whether one of the paths is a file of secrets: by the name that git prints, or by the file that it
 * leads to, since a link can hide either. The first save point of a large folder asks about thousands:
 * the window must not stand still for them.
 */
export async function holdsEnvFile(
  root: string,
  paths: readonly string[],
  realPath: (path: string) => string,
): Promise<boolean> {
  if (paths.some(isEnvFile)) return true;
  for (let at = 0; at < paths.length; at += AT_ONCE) {
    const some = paths.slice(at, at + AT_ONCE);
    if (some.some((path) => isEnvFile(realUnder(root, path, realPath)?.rel ?? ""))) return true;
    await othersTurn();
  }
  return false;
}
