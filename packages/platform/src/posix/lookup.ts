import { accessSync, constants } from "node:fs";
import path from "node:path";
import { isFile, realPath } from "../files.ts";
import type { Env, PythonCandidate, ToolId } from "../port.ts";

export function isExecutable(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return isFile(file);
  } catch {
    return false;
  }
}

const pathDirs = (env: Env): string[] =>
  (env.PATH ?? "").split(":").filter((folder) => path.posix.isAbsolute(folder));

/** A tool's program or script: in the folders of PATH, then where installers put it for one user. */
export function resolvePosixCli(id: ToolId, env: Env): string | null {
  const own = env.HOME && path.posix.isAbsolute(env.HOME) ? [`${env.HOME}/.local/bin`] : [];
  const files = [...pathDirs(env), ...own].map((folder) => path.posix.join(folder, id));
  return files.find(isExecutable) ?? null;
}

/** The Python programs of PATH, each real file once. */
export function posixPythonCandidates(env: Env): PythonCandidate[] {
  const seen = new Set<string>();
  return pathDirs(env)
    .flatMap((folder) => ["python3", "python"].map((name) => path.posix.join(folder, name)))
    .filter((file) => {
      if (!isExecutable(file)) return false;
      const real = realPath(file) ?? file;
      return !seen.has(real) && seen.add(real);
    })
    .map((exe) => ({ exe, args: [] }));
}
