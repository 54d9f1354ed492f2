import path from "node:path";
import { realFs } from "../files.ts";
import type { FileQueries } from "../files.ts";
import type { Env, ToolId } from "../port.ts";
import { isFullyQualified, pathDirs, valueOf } from "./environment.ts";

/** The command shims that show that Codex was installed as a package in a folder. */
const CODEX_SHIMS = ["codex.cmd", "codex.ps1", "codex"];
/** The native build inside the package. */
const CODEX_TRIPLE = "x86_64-pc-windows-msvc";

type Files = Pick<FileQueries, "isFile">;

/**
 * The native program of a tool. Children start without a shell, so the batch files and scripts that
 * several tools install in its place are no answer.
 */
export function resolveWinCli(id: ToolId, env: Env, files: Files = realFs): string | null {
  const exe = candidates(id, env, files).find((file) => nativeExe(file, files));
  return exe === undefined ? null : path.win32.normalize(exe);
}

const nativeExe = (file: string, files: Files): boolean =>
  isFullyQualified(file) && /\.exe$/i.test(file) && files.isFile(file);

function candidates(id: ToolId, env: Env, files: Files): string[] {
  const onPath = (name: string): string[] =>
    pathDirs(env).map((folder) => path.win32.join(folder, name));
  switch (id) {
    case "claude":
      return [...below(env, "USERPROFILE", ".local", "bin", "claude.exe"), ...onPath("claude.exe")];
    case "codex":
      return [...codexCandidates(env, files), ...onPath("codex.exe")];
    case "agy":
      return [...below(env, "LOCALAPPDATA", "agy", "bin", "agy.exe"), ...onPath("agy.exe")];
    case "git":
      return [...onPath("git.exe"), ...below(env, "ProgramFiles", "Git", "cmd", "git.exe")];
    case "node":
      return [...onPath("node.exe"), ...below(env, "ProgramFiles", "nodejs", "node.exe")];
    default:
      return id satisfies never;
  }
}

function below(env: Env, variable: string, ...components: readonly string[]): string[] {
  const folder = valueOf(env, variable);
  return folder === null ? [] : [path.win32.join(folder, ...components)];
}

/** The native builds inside the packages whose shims lie in the folders of commands. */
function codexCandidates(env: Env, files: Files): string[] {
  return [...below(env, "APPDATA", "npm"), ...pathDirs(env)]
    .filter((folder) => CODEX_SHIMS.some((shim) => files.isFile(path.win32.join(folder, shim))))
    .flatMap((folder) => {
      const pack = path.win32.join(folder, "node_modules", "@openai", "codex");
      const nested = path.win32.join(pack, "node_modules", "@openai", "codex-win32-x64");
      return [nested, pack].map((root) =>
        path.win32.join(root, "vendor", CODEX_TRIPLE, "bin", "codex.exe"),
      );
    });
}
