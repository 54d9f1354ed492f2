/*
 * Limits how often a dragged width is written. The first width goes out at once and starts a
 * pause; widths set meanwhile replace each other in waiting, and the pause's end writes the last
 * and starts another pause.
 */
import type { Logger } from "@app/shared/log";
import { errorCode } from "../../log/error-code.ts";

/** Runs the action after the delay and answers how to call it off. */
export type Schedule = (action: () => void, ms: number) => () => void;

const PAUSE_MS = 500;

const quietTimer: Schedule = (action, ms) => {
  // The timer alone doesn't keep the process running, so a waiting width needs flush before exit.
  const timer = setTimeout(action, ms).unref();
  return () => clearTimeout(timer);
};

export interface PaneWidthWriter {
  set(width: number): void;
  flush(): Promise<void>;
}

/** Writes a dragged width at once, then at most twice a second, and always the last one. */
export function createPaneWidthWriter(deps: {
  write(width: number): Promise<void>;
  readonly log: Logger;
  readonly schedule?: Schedule;
}): PaneWidthWriter {
  const { log, schedule = quietTimer } = deps;
  let written: number | undefined;
  let waiting: number | undefined;
  let callOff: (() => void) | undefined;
  let lastWrite = Promise.resolve();

  function write(width: number): void {
    written = width;
    // Both outcomes are handled, so a failed write is logged and flush doesn't reject.
    lastWrite = deps.write(width).then(
      () => log.info("settings_preview_width", {}),
      (error: unknown) => log.warn("settings_preview_width_failed", { code: errorCode(error) }),
    );
  }

  function writeWaiting(): boolean {
    if (waiting === undefined) return false;
    const width = waiting;
    waiting = undefined;
    write(width);
    return true;
  }

  function pause(): void {
    callOff = schedule(() => {
      callOff = undefined;
      if (writeWaiting()) pause();
    }, PAUSE_MS);
  }

  return {
    set(width) {
      if (callOff) {
        // After 600, 610 and 600 again, nothing waits and the pause ends without a write.
        waiting = width === written ? undefined : width;
        return;
      }
      if (width === written) return;
      write(width);
      pause();
    },
    async flush() {
      callOff?.();
      callOff = undefined;
      writeWaiting();
      await lastWrite;
    },
  };
}
