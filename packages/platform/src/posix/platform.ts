/*
 * Joins the POSIX folder rules, lookups and process functions into the two port records. What has
 * no counterpart here answers in the way its type allows: null for a program path, a throw for the
 * console, a rejection for scheduled tasks.
 */
import { assertBrand } from "../brand.ts";
import type { AppPorts, PlatformOptions, PlatformPort, TaskPort } from "../port.ts";
import { TaskError } from "../task-error.ts";
import { createPosixPaths } from "./folders.ts";
import { posixPythonCandidates, resolvePosixCli } from "./lookup.ts";
import { endTree, imagesOf, startedAt } from "./processes.ts";
import { spawnPosix } from "./spawn.ts";

export function createPosixPlatform({ brand, env = process.env }: PlatformOptions): PlatformPort {
  assertBrand(brand);
  return {
    os: "mac", // the AI tools know two kinds of systems, and this one is not Windows
    paths: createPosixPaths(brand, env),
    resolveCli: (id) => resolvePosixCli(id, env),
    pythonCandidates: () => posixPythonCandidates(env),
    spawn: (request) => spawnPosix(request, env),
  };
}

/**
 * Made anew on each call: a rejected promise created while the module loads would count as
 * unhandled.
 */
const refuseTask = (): Promise<never> => Promise.reject(new TaskError(null));
const noScheduler: TaskPort = { register: refuseTask, query: refuseTask, remove: refuseTask };

export const posixAppPorts: AppPorts = {
  openVisibleConsole: () => {
    throw new Error("spawn_refused:powershell_missing");
  },
  readRegistryPath: (env) =>
    env.PATH ? Promise.resolve(env.PATH) : Promise.reject(new Error("registry_path_unreadable")),
  wingetPath: () => null,
  powershellPath: () => null,
  killPidTreeIfImage: async (pid, image) => {
    // Zero and negative ids must not get further, since a kill would take them for process groups.
    const running = Number.isSafeInteger(pid) && pid > 0 ? imagesOf(pid) : null;
    if (running === null) return "gone";
    // "node.exe" is looked for as "node". A process whose names cannot be read gives an empty list
    // and so counts as another program, which is left alone.
    if (!running.includes(image.replace(/\.exe$/i, ""))) return "other_image";
    if (!(await endTree(pid))) throw new Error("kill_tree_failed:orphans");
    return "killed";
  },
  processStartedAt: async (pid) => startedAt(pid),
  createTaskPort: () => noScheduler,
};
