import { createHash } from "node:crypto";
import os from "node:os";
import path from "node:path";

/**
 * Where one run's approval pipe listens, on this system. Every user can list the names of pipes, so
 * the name holds a hash of the token: the token itself, which admits requests, stays a secret.
 */
export function approvalPipePath(appId: string, token: string): string {
  if (!/^[0-9A-Fa-f]{16,128}$/.test(token)) throw new Error("bad_token");
  const app = appId.replace(/[^A-Za-z0-9.-]/g, "-");
  return pipeAddress(`\\\\.\\pipe\\${app}-approval-${hash(token)}`);
}

/** The longest socket path that every system accepts, in bytes. */
const SOCKET_PATH_MAX = 103;

/** The one place that turns the name of a pipe into what this system can listen on. */
export function pipeAddress(
  name: string,
  system = process.platform,
  tempDir = os.tmpdir(),
): string {
  if (system === "win32") return name;
  const file = `pipe-${hash(name).slice(0, 32)}`;
  const socket = path.posix.join(tempDir, file);
  return Buffer.byteLength(socket) <= SOCKET_PATH_MAX ? socket : `/tmp/${file}`;
}

const hash = (text: string): string => createHash("sha256").update(text).digest("hex");
