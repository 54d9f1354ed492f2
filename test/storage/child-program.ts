import { fork, spawn } from "node:child_process";
import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { fileURLToPath } from "node:url";
import { build } from "vite";

/** A program of this folder, built into one file, so that each start costs little. */
export interface ChildProgram {
  readonly start: (...args: readonly string[]) => ChildProcess;
  /** A process that finds no room for files of more than 128 KiB, or 256 with some shells. */
  readonly startWithLittleRoom: (...args: readonly string[]) => ChildProcess;
  readonly remove: () => void;
}

export async function childProgram(name: string): Promise<ChildProgram> {
  const outDir = mkdtempSync(path.join(tmpdir(), "child-program-"));
  await build({
    configFile: false,
    logLevel: "silent",
    ssr: { noExternal: true, external: ["koffi"] },
    build: {
      ssr: fileURLToPath(new URL(`${name}.ts`, import.meta.url)),
      outDir,
      target: "node20",
      rolldownOptions: { output: { entryFileNames: "program.mjs" } },
    },
  });
  const program = path.join(outDir, "program.mjs");
  return {
    start: (...args) => fork(program, args, { execArgv: [] }),
    startWithLittleRoom: (...args) =>
      spawn("sh", ["-c", 'ulimit -f 256; exec "$0" "$@"', process.execPath, program, ...args], {
        stdio: ["ignore", "inherit", "inherit", "ipc"],
      }),
    remove: () => rmSync(outDir, { recursive: true, force: true }),
  };
}

/** Waits until the process is gone and everything that it said has arrived. */
export async function ended(child: ChildProcess): Promise<void> {
  const gone = child.exitCode !== null || child.signalCode !== null;
  const silent = !child.connected;
  await Promise.all([gone || once(child, "exit"), silent || once(child, "disconnect")]);
}

/** The next message, or null when the process ends without one. */
export async function nextMessage(child: ChildProcess): Promise<unknown> {
  const answered = new AbortController();
  const { signal } = answered;
  const message = once(child, "message", { signal }).then(([first]: unknown[]) => first);
  const silence = once(child, "disconnect", { signal }).then(() => null);
  try {
    return await Promise.race([message, silence]);
  } finally {
    answered.abort();
  }
}
