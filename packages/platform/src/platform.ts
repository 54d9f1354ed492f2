/*
 * Picks implementations by system name, the running system's by default. The two choices differ:
 * "darwin" has a port of its own but shares the POSIX app ports, and names other than these two
 * systems count as POSIX.
 */
import { createMacPlatform } from "./mac/platform.ts";
import type { AppPorts, PlatformOptions, PlatformPort } from "./port.ts";
import { createPosixPlatform, posixAppPorts } from "./posix/platform.ts";
import { createWinPlatform, winAppPorts } from "./win/platform.ts";

/** The port's flavour for the system that runs. */
export function createPlatform(
  options: PlatformOptions,
  system: NodeJS.Platform = process.platform,
): PlatformPort {
  if (system === "win32") return createWinPlatform(options);
  return system === "darwin" ? createMacPlatform(options) : createPosixPlatform(options);
}

export const appPorts = (system: NodeJS.Platform = process.platform): AppPorts =>
  system === "win32" ? winAppPorts : posixAppPorts;
