/*
 * Binds the Windows implementations to the platform's port types. The factory fixes one
 * environment for all calls of the port it returns, while the functions of the second object take
 * an environment with each call.
 */
import { assertBrand } from "../brand.ts";
import type { AppPorts, PlatformOptions, PlatformPort } from "../port.ts";
import { resolveWinCli } from "./cli-lookup.ts";
import { openVisibleConsole } from "./console.ts";
import { powershellPath, wingetPath } from "./environment.ts";
import { createWinPaths } from "./folders.ts";
import { killPidTreeIfImage, processStartedAt } from "./left-over-tree.ts";
import { pythonCandidates } from "./python-lookup.ts";
import { readRegistryPath } from "./registry-path.ts";
import { createTaskPort } from "./scheduled-tasks.ts";
import { spawnWin } from "./spawn.ts";

export function createWinPlatform({ brand, env = process.env }: PlatformOptions): PlatformPort {
  // A refused brand throws here, before any path is derived from it.
  assertBrand(brand);
  return {
    os: "win",
    paths: createWinPaths(brand, env),
    resolveCli: (id) => resolveWinCli(id, env),
    pythonCandidates: () => pythonCandidates(env),
    spawn: (request) => spawnWin(request, env),
  };
}

export const winAppPorts: AppPorts = {
  // Each wrapper passes on just the port's own arguments. Optional extras of the implementations,
  // such as the command runner of killPidTreeIfImage, thereby keep their defaults.
  openVisibleConsole: (request, env) => openVisibleConsole(request, env),
  readRegistryPath: (env) => readRegistryPath(env),
  wingetPath: (env) => wingetPath(env),
  powershellPath: (env) => powershellPath(env),
  killPidTreeIfImage: (pid, image, env) => killPidTreeIfImage(pid, image, env),
  processStartedAt: (pid, env) => processStartedAt(pid, env),
  createTaskPort: (env) => createTaskPort(env),
};
