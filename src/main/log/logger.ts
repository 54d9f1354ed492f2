import { appendFileSync, existsSync, mkdirSync, renameSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import type { LogFields, Logger } from "@app/shared/log";
import { errorCode } from "./error-code.ts";

type LogLevel = "debug" | "info" | "warn" | "error";

/** The process's log, with what only the main process needs of it. */
export interface AppLogger extends Logger {
  /** The folder that "open the logs" opens. */
  readonly dir: string;
  log(level: LogLevel, event: string, fields?: LogFields): void;
}

export interface LoggerOptions {
  readonly dir: string;
  /** No line may push the current file past this size. */
  readonly maxBytes?: number;
  /** All files together, the current one included. */
  readonly maxFiles?: number;
  now?(): number;
  /** Hears of every line after it was written. */
  tap?(event: string, fields: LogFields): void;
}

const LOG_FILE = "app.log";

/**
 * JSON lines in a rotating file. Every call hands its line to the file system before it returns, so
 * the last line before a crash is there. Throws only when the folder cannot be made.
 */
export function createLogger(options: LoggerOptions): AppLogger {
  const { dir, maxBytes = 5 * 1024 * 1024, maxFiles = 5 } = options;
  mkdirSync(dir, { recursive: true });
  const current = join(dir, LOG_FILE);

  const log = (level: LogLevel, event: string, fields: LogFields = {}): void => {
    try {
      const t = new Date(options.now?.() ?? Date.now()).toISOString();
      const line = `${JSON.stringify({ t, level, event, ...fields })}\n`;
      const size = statSync(current, { throwIfNoEntry: false })?.size ?? 0;
      if (size > 0 && size + Buffer.byteLength(line) > maxBytes) rotate(dir, maxFiles);
      appendFileSync(current, line);
    } catch (error) {
      complain(`log_write_failed ${errorCode(error)}`);
    }
    try {
      options.tap?.(event, fields);
    } catch {
      complain("log_tap_failed");
    }
  };

  return {
    dir,
    log,
    info: (event, fields) => log("info", event, fields),
    warn: (event, fields) => log("warn", event, fields),
    error: (event, fields) => log("error", event, fields),
  };
}

/** Every file moves one number up; the oldest goes. */
function rotate(dir: string, maxFiles: number): void {
  const file = (index: number) => join(dir, index === 0 ? LOG_FILE : `app.${index}.log`);
  rmSync(file(maxFiles - 1), { force: true });
  for (let index = maxFiles - 2; index >= 0; index--)
    if (existsSync(file(index))) renameSync(file(index), file(index + 1));
}

/** The log is what failed, so only standard error is left. */
function complain(text: string): void {
  process.stderr.write(`${text}\n`);
}
