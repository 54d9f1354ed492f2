/*
 * Builds a macOS port in which only the Python lookup works. The brand is checked at construction,
 * whereas the other functions share one that throws when called, so holding the port is harmless.
 */
import path from "node:path";
import { assertBrand } from "../brand.ts";
import { isFile } from "../files.ts";
import type { Env, PlatformOptions, PlatformPort, PythonCandidate } from "../port.ts";

/** A place for macOS in the port: it can be built, and everything but the Python lookup fails. */
export function createMacPlatform({ brand, env = process.env }: PlatformOptions): PlatformPort {
  assertBrand(brand);
  return {
    os: "mac",
    paths: {
      appDataDir: notImplemented,
      profilesDir: notImplemented,
      defaultWorkspace: notImplemented,
      isSafeWorkspace: notImplemented,
      isSafeProjectRoot: notImplemented,
    },
    resolveCli: notImplemented,
    pythonCandidates: () => macPythonCandidates(env),
    spawn: notImplemented,
  };
}

function notImplemented(): never {
  throw new Error("not_implemented");
}

/**
 * Empty and relative entries of PATH are dropped. Joining normalises, so "/a:/a/" yields
 * "/a/python3" once; two links to one program both stay.
 */
function macPythonCandidates(env: Env): PythonCandidate[] {
  const files = (env.PATH ?? "")
    .split(":")
    .filter((folder) => path.posix.isAbsolute(folder))
    .map((folder) => path.posix.join(folder, "python3"));
  return [...new Set(files)].filter(isFile).map((exe) => ({ exe, args: [] }));
}
