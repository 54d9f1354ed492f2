import { apiFor, isWindowsPath } from "./folders.ts";

/** The key under which a project's rules are kept: its folder in one spelling. */
export function normalizeRoot(folder: string): string {
  const resolved = apiFor(folder).resolve(folder);
  const root = resolved.length > 3 ? resolved.replace(/[\\/]+$/, "") : resolved;
  return isWindowsPath(folder) ? root.toLowerCase() : root;
}

/** The same place in another folder; null for a path that is not inside the first one. */
export function relocatePath(file: string, from: string, to: string): string | null {
  const api = apiFor(from);
  const below = api.relative(api.resolve(from), api.resolve(file));
  if (below === ".." || /^\.\.[\\/]/.test(below) || api.isAbsolute(below)) return null;
  const target = apiFor(to);
  return below === "" ? target.resolve(to) : target.join(target.resolve(to), below);
}
