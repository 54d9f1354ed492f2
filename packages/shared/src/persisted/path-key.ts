import { PersistedError } from "./row.ts";
import type { PersistedRow } from "./row.ts";

/** What the name of a file says of its document. */
export interface PathContext {
  /** What the last `*` of the row's path stands for; null for a path without one. */
  readonly key: string | null;
}

/** On Windows, such a name reaches another file than the one that it names. */
const names = (segment: string): boolean => !segment.includes(":") && !/[. ]$/.test(segment);

function normalised(file: string): readonly string[] | null {
  const rootDepth = /^[\\/]{2}/.test(file) ? 2 : 1;
  const kept: string[] = [];
  for (const segment of file.split(/[\\/]/)) {
    if (segment === "" || segment === ".") continue;
    if (segment === "..") {
      if (kept.length <= rootDepth) return null;
      kept.pop();
    } else {
      if (kept.length > 0 && !names(segment)) return null;
      kept.push(segment);
    }
  }
  return kept;
}

function segmentRegex(pattern: string): RegExp {
  const literals = pattern.split("*").map((text) => text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&"));
  return new RegExp(`^${literals.join("([^/]+)")}$`);
}

export function pathKeyOf(row: PersistedRow, file: string): PathContext {
  const patterns = row.path.split("/");
  const segments = normalised(file)?.slice(-patterns.length) ?? [];
  let key: string | null = null;
  for (const [position, pattern] of patterns.entries()) {
    const match = segmentRegex(pattern).exec(segments[position] ?? "");
    if (!match) throw new PersistedError("unreadable", row.id, { reason: "shape" });
    if (match.length > 1) key = match.at(-1)!;
  }
  return { key };
}
