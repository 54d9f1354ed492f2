import {
  constants,
  copyFileSync,
  linkSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
} from "node:fs";
import { link, mkdir, readFile, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import type { FileStore } from "@app/core/files/file-store";
import { errorCode, isMissing } from "../../log/error-code.ts";
import { throughTempSync, withRetry, writeAtomic } from "./atomic-write-sync.ts";
import { throughTemp, writeTextAtomic } from "./atomic-write.ts";

// The file port in two forms. Locks and whatever runs the AI take the first, services the second.

/**
 * Over calls that finish before they return, so that nothing else in the process comes between the
 * steps of one call.
 */
export function createFileStore(): FileStore {
  return {
    join: (...parts) => join(...parts),
    readText: async (file) => readTextSync(file),
    writeText: async (file, text) => writeAtomic(file, text),
    createExclusive: async (file, text) => createExclusiveSync(file, text),
    remove: async (file) => withRetry(() => rmSync(file, { force: true })),
    ensureDir: async (dir) => {
      mkdirSync(dir, { recursive: true });
    },
    isDirectory: async (path) => isDirectorySync(path),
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
function createExclusiveSync(file: string, text: string): boolean {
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

function isDirectorySync(path: string): boolean {
  try {
    return statSync(path).isDirectory();
  } catch {
    return false; // What cannot be looked at is no folder to work in.
  }
}

/** Over calls that never hold up the process. */
export function createNodeFileStore(): FileStore {
  return {
    join: (...parts) => join(...parts),
    readText,
    writeText: (file, text) => writeTextAtomic(file, text),
    createExclusive,
    remove: (file) => rm(file, { force: true }),
    ensureDir: async (dir) => {
      await mkdir(dir, { recursive: true });
    },
    isDirectory,
  };
}

async function readText(file: string): Promise<string | null> {
  try {
    return await readFile(file, "utf8");
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

/** The name appears as a link to a finished file, so nobody ever reads half of a lock. */
function createExclusive(file: string, text: string): Promise<boolean> {
  return throughTemp(file, text, async (temp) => {
    try {
      await link(temp, file);
      return true;
    } catch (error) {
      if (errorCode(error) === "EEXIST") return false;
      throw error;
    }
  });
}

async function isDirectory(path: string): Promise<boolean> {
  try {
    return (await stat(path)).isDirectory();
  } catch (error) {
    // A path that leads through a file is missing too; only Windows says so.
    if (isMissing(error) || errorCode(error) === "ENOTDIR") return false;
    throw error;
  }
}
