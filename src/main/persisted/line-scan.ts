import { isUtf8 } from "node:buffer";
import { migrateToCurrent, parseRow } from "@app/shared/persisted/registry";
import { PersistedError } from "@app/shared/persisted/row";
import { currentOf } from "@app/shared/persisted/version-chain";
import { parseJsonText } from "./file-bytes.ts";
import type { PersistedFile } from "./persisted-file.ts";

/** One line, by its place in the file's bytes. The line feed stands at `end`. */
export interface Line {
  readonly start: number;
  readonly end: number;
  /** The version that was read; null for a line without a record. */
  readonly from: number | null;
  /** The record, checked at the current version. */
  readonly value: unknown;
}

export interface LineScan {
  readonly bytes: Buffer;
  readonly lines: readonly Line[];
  /** The values of all lines that hold a record. */
  readonly records: readonly unknown[];
  /** Whether the file ends with a line feed; an empty one counts as if. */
  readonly finalNL: boolean;
  /** The oldest version among the records that need an upgrade. */
  readonly lowest: number | null;
  /** Lines that hold something, but no record. */
  readonly failing: number;
}

const LF = 10;
const BLANK = /^[ \t\r]*$/;
const NOTHING = Buffer.alloc(0);

/** Reads a file of records. A line that is no record stays a line: nothing refuses the whole file. */
export function linesOf(file: PersistedFile, content: Buffer | null): LineScan {
  const bytes = content ?? NOTHING;
  const lines: Line[] = [];
  const records: unknown[] = [];
  const current = currentOf(file.row).v;
  const allUtf8 = isUtf8(bytes);
  let lowest: number | null = null;
  let failing = 0;

  for (let start = 0; start < bytes.length;) {
    const feed = bytes.indexOf(LF, start);
    const end = feed < 0 ? bytes.length : feed;
    const text = bytes.toString("utf8", start, end);
    const sound = allUtf8 || isUtf8(bytes.subarray(start, end));
    const record = sound ? recordOf(file, text) : null;
    if (record) {
      const { from, value } = record;
      lines.push({ start, end, from, value });
      records.push(value);
      if (from < current) lowest = Math.min(from, lowest ?? from);
    } else {
      lines.push({ start, end, from: null, value: null });
      if (!BLANK.test(text)) failing++;
    }
    start = end + 1;
  }
  const finalNL = bytes.length === 0 || bytes.at(-1) === LF;
  return { bytes, lines, records, finalNL, lowest, failing };
}

function recordOf(
  { row, at }: PersistedFile,
  text: string,
): { readonly from: number; readonly value: unknown } | null {
  const parsed = parseJsonText(text);
  if (!parsed || parsed.proto) return null;
  try {
    const { value, from } = migrateToCurrent(row, parsed.value, at);
    const check = parseRow(row, value, at);
    return check.ok ? { from, value: check.value } : null;
  } catch (error) {
    if (error instanceof PersistedError) return null;
    throw error;
  }
}
