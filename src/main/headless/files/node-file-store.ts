import { link, mkdir, readFile, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import type { FileStore } from "@app/core/files/file-store";
import { errorCode, isMissing } from "../../log/error-code.ts";
import { throughTemp, writeTextAtomic } from "./atomic-write.ts";

/** The file port over calls that never hold up the process. */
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
