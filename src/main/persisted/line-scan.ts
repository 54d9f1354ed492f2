import { isUtf8 } from "node:buffer";
import { migrateToCurrent, parseRow } from "@app/shared/persisted/registry";
import { PersistedError } from "@app/shared/persisted/row";
import { currentOf } from "@app/shared/persisted/version-chain";
import { parseJsonText } from "./file-bytes.ts";
import type { PersistedFile } from "./persisted-file.ts";

export interface LineRecord {
  /** The record, checked at the current version. */
  readonly value: unknown;
  /** The version that was read. */
  readonly from: number;
}

export interface Line {
  /** The exact bytes, without the line feed. */
  readonly raw: Buffer;
  readonly rec: LineRecord | null;
}

export interface LineScan {
  readonly lines: readonly Line[];
  /** Whether the file ends with a line feed; an empty one counts as if. */
  readonly finalNL: boolean;
  /** The oldest version among the records that need an upgrade. */
  readonly lowest: number | null;
  /** Lines that hold something, but no record. */
  readonly failing: number;
}

const LF = 10;
const BLANK = /^[ \t\r]*$/;

/** Reads a file of records. A line that is no record stays a line: nothing refuses the whole file. */
export function linesOf({ row, at }: PersistedFile, bytes: Buffer | null): LineScan {
  const lines: Line[] = [];
  const current = currentOf(row).v;
  const sound = !bytes || isUtf8(bytes);
  let lowest: number | null = null;
  let failing = 0;

  const recordOf = (raw: Buffer): LineRecord | null => {
    if (!sound && !isUtf8(raw)) {
      failing++;
      return null;
    }
    const text = raw.toString("utf8");
    if (BLANK.test(text)) return null;
    const rec = checkedLine(text);
    if (!rec) failing++;
    else if (rec.from < current) lowest = Math.min(rec.from, lowest ?? rec.from);
    return rec;
  };

  const checkedLine = (text: string): LineRecord | null => {
    const parsed = parseJsonText(text);
    if (!parsed || parsed.proto) return null;
    try {
      const { value, from } = migrateToCurrent(row, parsed.value, at);
      const check = parseRow(row, value, at);
      return check.ok ? { value: check.value, from } : null;
    } catch (error) {
      if (error instanceof PersistedError) return null;
      throw error;
    }
  };

  for (let start = 0; bytes && start < bytes.length;) {
    const feed = bytes.indexOf(LF, start);
    const end = feed < 0 ? bytes.length : feed;
    const raw = bytes.subarray(start, end);
    lines.push({ raw, rec: recordOf(raw) });
    start = end + 1;
  }
  return { lines, finalNL: !bytes?.length || bytes.at(-1) === LF, lowest, failing };
}
