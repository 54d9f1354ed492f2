import { spawn } from "node:child_process";

export interface Captured {
  /** Null after a signal. */
  readonly code: number | null;
  readonly output: Buffer;
}

/** Runs one of the system's own programs to its end; fails when it cannot be started. */
export type Run = (exe: string, args: readonly string[]) => Promise<Captured>;

export const capture: Run = (exe, args) =>
  new Promise((resolve, reject) => {
    const child = spawn(exe, args, {
      shell: false,
      windowsHide: true,
      stdio: ["ignore", "pipe", "ignore"],
    });
    const chunks: Buffer[] = [];
    child.stdout.on("data", (chunk: Buffer) => chunks.push(chunk));
    child.on("error", reject);
    child.once("close", (code) => resolve({ code, output: Buffer.concat(chunks) }));
  });
