import { readFile } from "node:fs/promises";
import { isMissing } from "../../log/error-code.ts";

/** Null for a missing file; rejected with a `TypeError` for one that is not UTF-8. */
export async function readUtf8(file: string): Promise<string | null> {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(await readFile(file));
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}
