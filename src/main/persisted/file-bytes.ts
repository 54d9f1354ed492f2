import { createHash } from "node:crypto";
import { isUtf8 } from "node:buffer";
import { readFile } from "node:fs/promises";
import { isMissing } from "../log/error-code.ts";

/** Names a file's bytes: the digest of all of them, or "absent". */
export type Rev = string;

export const ABSENT: Rev = "absent";

export function revOf(bytes: Uint8Array | string | null): Rev {
  return bytes === null ? ABSENT : createHash("sha256").update(bytes).digest("hex");
}

/** Null when there is no file. */
export async function readBytes(file: string): Promise<Buffer | null> {
  try {
    return await readFile(file);
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

export interface ParsedJson {
  readonly value: unknown;
  /** The text held a member named "__proto__"; the value does not. */
  readonly proto: boolean;
}

/** Matches every text that can hold such a member, its letters escaped or not, and few others. */
const PROTO_HINT = /__proto__|\\u00[567]/;

/** One JSON value in strict UTF-8 without a byte-order mark, or null. */
export function parseJson(bytes: Buffer): ParsedJson | null {
  return isUtf8(bytes) ? parseJsonText(bytes.toString("utf8")) : null;
}

export function parseJsonText(text: string): ParsedJson | null {
  try {
    return PROTO_HINT.test(text)
      ? parseWithoutProto(text)
      : { value: JSON.parse(text), proto: false };
  } catch {
    return null; // The caller says what a text that is no JSON means for its file.
  }
}

function parseWithoutProto(text: string): ParsedJson {
  let proto = false;
  const value: unknown = JSON.parse(text, (key, member: unknown) => {
    if (key !== "__proto__") return member;
    proto = true;
    return undefined;
  });
  return { value, proto };
}
