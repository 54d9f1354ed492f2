/*
 * Builds candidate paths from the folders of PATH and the launcher's folder, then filters them
 * against the disk. A candidate stays if it is a file, is no Store alias and leads to a program
 * not yet seen. Both the alias check and the search for duplicates compare real paths in lower
 * case, so links and spelling cannot make one program look like two.
 */
import path from "node:path";
import { realFs } from "../files.ts";
import type { FileQueries } from "../files.ts";
import type { Env, PythonCandidate } from "../port.ts";
import { isFullyQualified, pathDirs, valueOf } from "./environment.ts";

type Files = Pick<FileQueries, "isFile" | "realPath">;

/** The ways to start Python, the most likely first; each real program once. */
export function pythonCandidates(env: Env, files: Files = realFs): PythonCandidate[] {
  const folders = pathDirs(env);
  const local = valueOf(env, "LOCALAPPDATA");
  // Every python.exe and python3.exe, over all folders, comes ahead of the first py.exe.
  const plain = folders.flatMap((folder) =>
    ["python.exe", "python3.exe"].map((name) => ({ exe: path.win32.join(folder, name), args: [] })),
  );
  const launchers = [
    ...folders,
    ...(local === null ? [] : [path.win32.join(local, "Programs", "Python", "Launcher")]),
  ].map((folder) => ({ exe: path.win32.join(folder, "py.exe"), args: ["-3"] }));

  const seen = new Set<string>();
  // The filter runs in order, so the first spelling of a program wins and later ones are dropped.
  return [...plain, ...launchers].filter(({ exe, args }) => {
    // Most candidates are not there: only the others are worth following their links.
    if (!isFullyQualified(exe) || !files.isFile(exe) || isStoreAliasPath(exe, env, files))
      return false;
    // The arguments belong to the key: the same file started with "-3" counts as another way to
    // start Python.
    const key = `${resolveForCompare(exe, files).toLowerCase()}|${args.join(" ")}`;
    if (seen.has(key)) return false;
    seen.add(key);
    return true;
  });
}

/** The Store's aliases open a shop window instead of running Python. */
function isStoreAliasPath(file: string, env: Env, files: Files = realFs): boolean {
  // Both sides are resolved before they are compared, so a link into an alias folder is caught as
  // well.
  const form = resolveForCompare(file, files).toLowerCase();
  return (
    aliasRoots(env, files).some((root) => form === root || form.startsWith(`${root}\\`)) ||
    /\\microsoft\\windowsapps(?:\\|$)/.test(form)
  );
}

function aliasRoots(env: Env, files: Files): string[] {
  const local = valueOf(env, "LOCALAPPDATA");
  // A variable without a value adds nothing to the list; the fixed folder below serves only when
  // both are missing.
  const programs = ["ProgramFiles", "ProgramW6432"].flatMap((name) => valueOf(env, name) ?? []);
  return [
    ...(local === null ? [] : [path.win32.join(local, "Microsoft", "WindowsApps")]),
    ...(programs.length > 0 ? programs : ["C:\\Program Files"]).map((folder) =>
      path.win32.join(folder, "WindowsApps"),
    ),
  ].map((root) => resolveForCompare(root, files).toLowerCase());
}

/** The real path of the part that exists, followed by the rest as written. */
function resolveForCompare(file: string, files: Pick<FileQueries, "realPath">): string {
  const resolved = path.win32.resolve(stripLongPrefix(file.replaceAll("/", "\\")));
  const cut: string[] = [];
  // Climbs until a part exists. If only C:\Link exists and leads to C:\Python, then
  // C:\Link\a\python.exe collects "a" and "python.exe" and becomes C:\Python\a\python.exe.
  for (let part = resolved; ; part = path.win32.dirname(part)) {
    const real = files.realPath(part);
    if (real !== null) return path.win32.join(stripLongPrefix(real), ...cut);
    // A root is its own parent: without this exit the loop would never end on a drive that does
    // not resolve.
    if (path.win32.dirname(part) === part) return resolved;
    cut.unshift(path.win32.basename(part));
  }
}

/**
 * The UNC prefix has eight characters and needs its two leading backslashes back:
 * \\?\UNC\host\share becomes \\host\share.
 */
const stripLongPrefix = (file: string): string =>
  file.startsWith("\\\\?\\UNC\\") ? `\\\\${file.slice(8)}` : file.replace(/^\\\\\?\\/, "");
