import { errorCode } from "../../log/error-code.ts";

/** What Windows answers while a virus scanner or another program holds a file open. */
const TRANSIENT: ReadonlySet<string> = new Set(["EBUSY", "EPERM", "EACCES"]);

const ATTEMPTS = 5;
const PAUSE_MS = 50;

const idle = new Int32Array(new SharedArrayBuffer(4));
const pauseThread = (ms: number) => void Atomics.wait(idle, 0, 0, ms);

/** Tries a file call again while the file is held. It stops the whole thread, 200 ms at most. */
export function withRetry<T>(call: () => T, pause: (ms: number) => void = pauseThread): T {
  for (let attempt = 1; ; attempt++) {
    try {
      return call();
    } catch (error) {
      if (attempt === ATTEMPTS || !TRANSIENT.has(errorCode(error))) throw error;
      pause(PAUSE_MS);
    }
  }
}
