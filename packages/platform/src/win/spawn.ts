/*
 * Starts a child process on Windows after checking its program and working folder. The checks come
 * first and throw, so a refused request starts nothing. The start time and the PowerShell path are
 * gathered beforehand and handed to the tree killer along with the child.
 */
import { startChild } from "../child.ts";
import { buildChildEnv } from "../environment.ts";
import { realFs } from "../files.ts";
import type { FileQueries } from "../files.ts";
import type { Env, SpawnHandle, SpawnRequest } from "../port.ts";
import { capture } from "./capture.ts";
import type { Run } from "./capture.ts";
import { isFullyQualified, powershellPath } from "./environment.ts";
import { createTreeKiller } from "./kill-tree.ts";

export function spawnWin(request: SpawnRequest, env: Env, run: Run = capture): SpawnHandle {
  const refusal = refusalOf(request, realFs);
  if (refusal !== null) throw new Error(`spawn_refused:${refusal}`);
  // In microseconds, like the times in the process rows, and read before the start: a later
  // reading could fall after the child's own creation.
  const startedAt = Date.now() * 1000;
  const powershell = powershellPath(env);
  return startChild({
    request,
    env: buildChildEnv(env, request.env),
    ownSession: false,
    treeKiller: (child) => createTreeKiller(child, { env, run, powershell, startedAt }),
  });
}

/** Why a program may not be started, in the order in which callers rely on the answers. */
export function refusalOf(
  { exe, cwd }: Pick<SpawnRequest, "exe" | "cwd">,
  { isFile, isDir }: Pick<FileQueries, "isFile" | "isDir">,
): "not_absolute" | "not_exe" | "exe_missing" | "cwd_missing" | null {
  // The text of the path is judged before the disk is asked, so a relative "tool.cmd" answers
  // "not_absolute", not "not_exe" or "exe_missing".
  if (!isFullyQualified(exe)) return "not_absolute";
  if (!/\.exe$/i.test(exe)) return "not_exe";
  if (!isFile(exe)) return "exe_missing";
  return isDir(cwd) ? null : "cwd_missing";
}
