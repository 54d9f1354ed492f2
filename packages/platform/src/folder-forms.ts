import path from "node:path";
import type { FileQueries } from "./files.ts";

/** How one system writes and compares paths. */
export interface PathRules {
  readonly path: path.PlatformPath;
  readonly fold: (text: string) => string;
  /** The length of the shortest root, which keeps its separator. */
  readonly rootLength: number;
}

export const WIN_RULES: PathRules = {
  path: path.win32,
  fold: (text) => text.toLowerCase(),
  rootLength: 3,
};
export const POSIX_RULES: PathRules = { path: path.posix, fold: (text) => text, rootLength: 1 };

/**
 * A folder as it is written and as the file system knows it. Folders are compared in both forms,
 * and one match is enough: a junction must not lead around a rule, nor must an unreadable link.
 */
export interface FolderForms {
  readonly lexical: string;
  readonly real: string;
}

export function folderForms(folder: string, rules: PathRules, files: FileQueries): FolderForms {
  const lexical = trimSep(rules.path.resolve(folder), rules);
  return { lexical: rules.fold(lexical), real: canonical(folder, rules, files) };
}

/** The real path; a folder that does not exist yet gets its nearest existing parent's. */
function canonical(folder: string, rules: PathRules, files: FileQueries): string {
  let existing = rules.path.resolve(folder);
  const missing: string[] = [];
  while (!files.exists(existing)) {
    const parent = rules.path.dirname(existing);
    if (parent === existing) break;
    missing.unshift(rules.path.basename(existing));
    existing = parent;
  }
  const real = files.realPath(existing) ?? existing;
  return rules.fold(trimSep(rules.path.join(real, ...missing), rules));
}

export const isSame = (one: FolderForms, other: FolderForms): boolean =>
  one.lexical === other.lexical || one.real === other.real;

/** Whether a folder is another one or lies inside it. */
export const isInside = (child: FolderForms, parent: FolderForms, rules: PathRules): boolean =>
  isUnder(child.lexical, parent.lexical, rules) || isUnder(child.real, parent.real, rules);

function isUnder(child: string, parent: string, { path: { sep } }: PathRules): boolean {
  return child === parent || child.startsWith(parent.endsWith(sep) ? parent : parent + sep);
}

export function trimSep(folder: string, rules: PathRules): string {
  if (folder.length <= rules.rootLength) return folder;
  return folder.replace(rules.path === path.win32 ? /[\\/]+$/ : /\/+$/, "");
}
