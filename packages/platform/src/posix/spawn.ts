import path from "node:path";
import { startChild } from "../child.ts";
import { buildChildEnv } from "../environment.ts";
import { isDir, isFile } from "../files.ts";
import type { Env, SpawnHandle, SpawnRequest } from "../port.ts";
import { isExecutable } from "./lookup.ts";
import { endHolders, endTree, outputOf } from "./processes.ts";

/** All that a child gets of the system's own environment: where it lives and how the user writes. */
const POSIX_ENV_ALLOWLIST = [
  "PATH",
  "HOME",
  "USER",
  "LOGNAME",
  "SHELL",
  "LANG",
  "LC_ALL",
  "LC_CTYPE",
  "TZ",
  "TMPDIR",
  "TEMP",
  "TMP",
  "XDG_CONFIG_HOME",
  "XDG_DATA_HOME",
  "XDG_STATE_HOME",
  "XDG_CACHE_HOME",
  "XDG_RUNTIME_DIR",
] as const;

export function spawnPosix(request: SpawnRequest, env: Env): SpawnHandle {
  const refusal = refusalOf(request);
  if (refusal !== null) throw new Error(`spawn_refused:${refusal}`);
  return startChild({
    request,
    env: buildChildEnv(env, request.env, POSIX_ENV_ALLOWLIST),
    // Without a terminal, git and ssh fail instead of asking for a password that nobody sees.
    ownSession: true,
    treeKiller: (child) => {
      const output = outputOf(child.pid);
      return {
        killTree: async () => {
          if (child.hasEnded()) return;
          const gone = await endTree(child.pid);
          if (!gone || !(await child.exitedWithin(EXIT_GRACE_MS)))
            throw new Error("kill_tree_failed:orphans");
        },
        endSurvivors: async () => {
          if (output !== null && !(await endHolders(output)))
            throw new Error("kill_tree_failed:orphans");
        },
      };
    },
  });
}

/** How long the runtime may take to notice an end that the system already tells of. */
const EXIT_GRACE_MS = 2_000;

function refusalOf({ exe, cwd }: SpawnRequest): string | null {
  if (!path.posix.isAbsolute(exe)) return "not_absolute";
  if (!isFile(exe)) return "exe_missing";
  if (!isExecutable(exe)) return "not_exe";
  return isDir(cwd) ? null : "cwd_missing";
}
