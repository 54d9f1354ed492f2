import path from "node:path";
import { getEnv } from "../environment.ts";
import { isFileOrAlias, realFs } from "../files.ts";
import type { FileQueries } from "../files.ts";
import type { Env } from "../port.ts";

/** Absolute, and not relative to the current drive or to a drive's current folder. */
export const isFullyQualified = (file: string): boolean =>
  path.win32.isAbsolute(file) && !/^[\\/](?![\\/])/.test(file);

/** A variable's value, or null when it is missing or empty. */
export const valueOf = (env: Env, name: string): string | null => getEnv(env, name) || null;

/** A file of the system folder: these programs are never looked up through PATH. */
export function systemExe(env: Env, ...components: readonly string[]): string {
  const root = getEnv(env, "SystemRoot") ?? getEnv(env, "windir");
  if (!root) throw new Error("system_root_missing");
  return path.win32.join(root, "System32", ...components);
}

export const taskkillPath = (env: Env): string => systemExe(env, "taskkill.exe");

export function powershellPath(
  env: Env = process.env,
  files: Pick<FileQueries, "isFile"> = realFs,
): string | null {
  if (!(getEnv(env, "SystemRoot") ?? getEnv(env, "windir"))) return null;
  const exe = systemExe(env, "WindowsPowerShell", "v1.0", "powershell.exe");
  return files.isFile(exe) ? exe : null;
}

export function wingetPath(
  env: Env,
  files: Pick<FileQueries, "isFileOrAlias"> = { isFileOrAlias },
): string | null {
  const local = valueOf(env, "LOCALAPPDATA");
  if (local === null) return null;
  const exe = path.win32.join(local, "Microsoft", "WindowsApps", "winget.exe");
  return files.isFileOrAlias(exe) ? exe : null;
}

/** The usable folders of PATH, in their order. */
export const pathDirs = (env: Env): string[] =>
  (getEnv(env, "PATH") ?? "")
    .split(";")
    .map((piece) => piece.trim().replace(/^"(.*)"$/, "$1"))
    .filter((folder) => folder !== "" && isFullyQualified(folder));
