import { createHash } from "node:crypto";
import { rmSync } from "node:fs";
import net from "node:net";
import { tmpdir } from "node:os";
import path from "node:path";

export interface Claim {
  release(): void;
}

const CALL_MS = 3_000;

/**
 * One process at a time holds a key. A later one tells the holder that it was started, and with what,
 * and gets null. The system frees the key when its holder ends, however it ends.
 */
export async function claimInstance(
  key: string,
  onSecond: (argv: readonly string[]) => void,
): Promise<Claim | null> {
  const name = nameOf(key);
  for (;;) {
    if (await callHolder(name)) return null;
    if (process.platform === "darwin") rmSync(name, { force: true }); // left by a killed holder
    const server = await listen(name, onSecond);
    if (server) return { release: () => void server.close() };
  }
}

function nameOf(key: string): string {
  const user = process.getuid?.() ?? process.env["USERNAME"] ?? "";
  const hash = createHash("sha256").update(`${user}\0${key}`).digest("hex").slice(0, 32);
  if (process.platform === "win32") return `\\\\.\\pipe\\shell-${hash}`;
  if (process.platform === "linux") return `\0shell-${hash}`;
  return path.join(tmpdir(), `shell-${hash}`);
}

/** True when there is a holder; it has heard of this start by then. */
function callHolder(name: string): Promise<boolean> {
  return new Promise((resolve) => {
    const call = net.connect(name);
    call.setTimeout(CALL_MS);
    call.on("connect", () => call.end(JSON.stringify(process.argv.slice(2))));
    call.on("data", () => {});
    call.on("close", (failed) => resolve(!failed));
    call.on("timeout", () => {
      resolve(true); // it holds the key, but is too busy to say so
      call.destroy();
    });
    call.on("error", () => {}); // "close" tells the same
  });
}

/** Null when another process was faster. */
function listen(
  name: string,
  onSecond: (argv: readonly string[]) => void,
): Promise<net.Server | null> {
  return new Promise((resolve, reject) => {
    const server = net.createServer({ allowHalfOpen: true }, (call) => {
      let text = "";
      call.setEncoding("utf8");
      call.on("data", (part: string) => (text += part));
      call.on("end", () => {
        call.end();
        const argv = readArguments(text);
        if (argv) onSecond(argv);
      });
      call.on("error", () => {}); // the caller has ended
    });
    server.on("error", (error: NodeJS.ErrnoException) =>
      error.code === "EADDRINUSE" ? resolve(null) : reject(error),
    );
    server.listen(name, () => resolve(server));
    server.unref();
  });
}

function readArguments(text: string): readonly string[] | null {
  try {
    const argv: unknown = JSON.parse(text);
    return Array.isArray(argv) && argv.every((item) => typeof item === "string") ? argv : null;
  } catch {
    return null; // not one of our callers
  }
}
