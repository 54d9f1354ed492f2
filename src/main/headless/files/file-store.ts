import {
  constants,
  copyFileSync,
  linkSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
} from "node:fs";
import { join } from "node:path";
import type { FileStore } from "@app/core/files/file-store";
import { errorCode, isMissing } from "../../log/error-code.ts";
import { withRetry } from "./retry.ts";
import { throughTempSync, writeAtomic } from "./write-atomic.ts";

/**
 * The file port over calls that finish before they return, so that nothing else in the process comes
 * between the steps of one call.
 */
export function createFileStore(): FileStore {
  return {
    join: (...parts) => join(...parts),
    readText: async (file) => readTextSync(file),
    writeText: async (file, text) => writeAtomic(file, text),
    createExclusive: async (file, text) => createExclusive(file, text),
    remove: async (file) => withRetry(() => rmSync(file, { force: true })),
    ensureDir: async (dir) => {
      mkdirSync(dir, { recursive: true });
    },
    isDirectory: async (path) => isDirectory(path),
  };
}

/** Null for a missing file. */
function readTextSync(file: string): string | null {
  try {
    return withRetry(() => readFileSync(file, "utf8"));
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

/** The parsed file, or null when there is none. */
export function loadJson(file: string): unknown {
  const text = readTextSync(file);
  if (text === null) return null;
  try {
    return JSON.parse(text);
  } catch {
    throw new Error("json_unreadable");
  }
}

/**
 * The name appears as a link to a finished file, so nobody ever reads half of a lock. A copy has to do
 * on drives without links, such as most USB sticks.
 */
function createExclusive(file: string, text: string): boolean {
  return throughTempSync(file, text, (temp) => {
    try {
      return isPlaced(() => linkSync(temp, file));
    } catch {
      return isPlaced(() => copyFileSync(temp, file, constants.COPYFILE_EXCL));
    }
  });
}

/** False when something stands there already. */
function isPlaced(place: () => void): boolean {
  try {
    withRetry(place);
    return true;
  } catch (error) {
    if (errorCode(error) === "EEXIST") return false;
    throw error;
  }
}

function isDirectory(path: string): boolean {
  try {
    return statSync(path).isDirectory();
  } catch {
    return false; // What cannot be looked at is no folder to work in.
  }
}
