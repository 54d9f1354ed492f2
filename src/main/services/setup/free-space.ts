import { statfs } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import { isMissing } from "../../log/error-code.ts";

/** The free bytes where the folder lies, or will lie once it is made. */
export async function statfsFree(folder: string): Promise<number> {
  const place = resolve(folder);
  try {
    const { bavail, bsize } = await statfs(place);
    return bavail * bsize;
  } catch (error) {
    if (!isMissing(error) || dirname(place) === place) throw error;
    return statfsFree(dirname(place));
  }
}
