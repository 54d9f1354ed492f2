import { readFile, rename } from "node:fs/promises";
import type { EventLog } from "@app/shared/log";
import type { z } from "zod";
import { swallow } from "../../log/describe-error.ts";
import { errorCode, isMissing } from "../../log/error-code.ts";

export interface QuotaFileOptions<T> {
  readonly schema: z.ZodType<T>;
  readonly log: EventLog;
  readonly now: () => number;
  /** What a damaged file is named after, and the event that tells that it could not be moved. */
  readonly aside: "bad" | "broken";
  readonly moveFailed: "quota_move_failed" | "quota_broken_move_failed";
}

/**
 * Reads a file that the tools will tell us again: null when it is missing or damaged. A damaged one
 * moves aside first, and is told of once.
 */
export function quotaFileReader<T>(
  file: string,
  { schema, log, now, aside, moveFailed }: QuotaFileOptions<T>,
): () => Promise<T | null> {
  let told = false;

  const parse = (text: string): T | null => {
    try {
      return schema.safeParse(JSON.parse(text)).data ?? null;
    } catch (error) {
      swallow(log, "quota_file_unparsed", error, "debug");
      return null;
    }
  };

  return async () => {
    let text: string;
    try {
      text = await readFile(file, "utf8");
    } catch (error) {
      if (isMissing(error)) return null;
      throw error;
    }
    const content = parse(text);
    if (content !== null) return content;
    await rename(file, `${file}.${aside}-${now()}`).catch((error) =>
      log.warn(moveFailed, { code: errorCode(error) }),
    );
    if (!told) log.warn("quota_file_broken", { bytes: text.length });
    told = true;
    return null;
  };
}
