/*
 * Reads and changes files that hold one record a line. Each call is queued under the file's path.
 * Reads, rewrites and drops scan the bytes afresh, and what they write goes through one commit
 * step that lays out the lines, backs up old versions and replaces the file. Changes first ask for
 * write access; a read does not, though it may write an upgrade when access allows.
 */
import { rm } from "node:fs/promises";
import { PersistedError } from "@app/shared/persisted/row";
import { currentOf } from "@app/shared/persisted/version-chain";
import { errorCode } from "../log/error-code.ts";
import { writeTextAtomic } from "../headless/files/atomic-write.ts";
import { serialized } from "../headless/files/serialized.ts";
import { appendLine } from "./append-line.ts";
import { readBytes, revOf } from "./file-bytes.ts";
import type { Rev } from "./file-bytes.ts";
import { layout, lineText } from "./line-layout.ts";
import { linesOf } from "./line-scan.ts";
import type { LineScan } from "./line-scan.ts";
import { backup } from "./old-bytes.ts";
import { acceptedValue, mayWrite, reportSkipped, requireWriter } from "./persisted-file.ts";
import type { PersistedFile } from "./persisted-file.ts";

interface Records<Rec> {
  readonly records: readonly Rec[];
  /**
   * Stands for the file's bytes as the call leaves them, so it can be handed to `remove` later.
   */
  readonly rev: Rev;
}

/** A file that holds one record a line. A line that is no record is passed over and kept. */
export interface LineHandle<Rec> {
  /** `skipped` counts the lines that could not be read. */
  readLines(): Promise<Records<Rec> & { readonly skipped: number }>;
  append(record: Rec): Promise<Rev>;
  /** Records that the answer repeats keep their exact bytes. */
  rewrite(change: (records: readonly Rec[]) => readonly Rec[]): Promise<Records<Rec>>;
  /** Drops as many of the oldest records as the function says, and every other line before the rest. */
  dropFirst(count: (records: readonly Rec[]) => number): Promise<Records<Rec>>;
  /**
   * With a `rev`, the file goes only if its bytes still match it; without one, it goes whatever it
   * holds.
   */
  remove(rev?: Rev): Promise<void>;
}

export function lineHandle(file: PersistedFile): LineHandle<unknown> {
  const { path, row } = file;
  const queued = <T>(task: () => Promise<T>) => serialized(path, task);
  return {
    readLines: () => queued(() => readLines(file)),

    append: (record) =>
      queued(async () => {
        await requireWriter(file);
        return appendLine(path, lineText(acceptedValue(file, record)));
      }),

    rewrite: (change) =>
      queued(async () => {
        await requireWriter(file);
        const { bytes, scan } = await scanned(file);
        // All answers are checked before anything is written, so one refused record leaves the
        // whole file as it was.
        const records = change(scan.records).map((record) => acceptedValue(file, record));
        return { records, rev: await commitLines(file, scan, bytes, records) };
      }),

    dropFirst: (count) =>
      queued(async () => {
        await requireWriter(file);
        const { bytes, scan } = await scanned(file);
        const all = scan.records;
        const asked = Math.trunc(count(all));
        // The count is cut to a whole number within the list: of five records, 2.9 drops two, -1
        // none and 9 all five. NaN and Infinity both drop none.
        const dropped = Number.isFinite(asked) ? Math.min(Math.max(asked, 0), all.length) : 0;
        // Nothing is written here, so records at an old version are not upgraded by this call
        // either.
        if (dropped === 0) return { records: all, rev: revOf(bytes) };
        const rest = withoutFirst(scan, dropped, currentOf(row).v);
        return { records: rest.records, rev: await commitLines(file, rest, bytes, rest.records) };
      }),

    remove: (rev) =>
      queued(async () => {
        await requireWriter(file);
        // Compared inside the queued task, right before the removal, so that no call queued for
        // the same path comes between.
        if (rev !== undefined && rev !== revOf(await readBytes(path)))
          throw new PersistedError("changed", row.id);
        await rm(path, { force: true });
      }),
  };
}

async function scanned(
  file: PersistedFile,
): Promise<{ readonly bytes: Buffer | null; readonly scan: LineScan }> {
  const bytes = await readBytes(file.path);
  return { bytes, scan: linesOf(file, bytes) };
}

async function readLines(file: PersistedFile) {
  const { bytes, scan } = await scanned(file);
  const { records, failing: skipped, lowest } = scan;
  reportSkipped(file, skipped);
  // Without write access the read still answers with upgraded records, while the file keeps its
  // old lines.
  const upgraded = lowest !== null && mayWrite(file);
  const rev = upgraded ? await writeUpgrade(file, scan, bytes) : null;
  return { records, rev: rev ?? revOf(bytes), skipped };
}

/** Null when the upgrade could not be written: the next change does it, and this read goes on. */
async function writeUpgrade(
  file: PersistedFile,
  scan: LineScan,
  bytes: Buffer | null,
): Promise<Rev | null> {
  try {
    // The scan has already checked these records at the current version, so they are not checked
    // again.
    return await commitLines(file, scan, bytes, scan.records);
  } catch (error) {
    const code = errorCode(error);
    file.log.warn("persisted_migrate_failed", { name: file.name, from: scan.lowest, code });
    return null;
  }
}

/** The scan from the line of the first record that stays; without one, nothing stays. */
function withoutFirst(scan: LineScan, dropped: number, current: number): LineScan {
  let left = dropped;
  // Only record lines count down. With two to drop from record, blank, record, blank, record,
  // `left` goes 2, 1, 0 and the match is index 4, so both blanks go too.
  const start = scan.lines.findIndex(({ from }) => from !== null && left-- === 0);
  const lines = start < 0 ? [] : scan.lines.slice(start);
  const old = lines.flatMap(({ from }) => (from !== null && from < current ? from : []));
  // Worked out again, as the oldest version may have gone with the dropped lines. If versions 1, 2
  // and 3 stood there, 3 is current and the first goes, the answer is 2.
  const lowest = old.reduce<number | null>((low, from) => Math.min(from, low ?? from), null);
  // `bytes` stays whole, because `start` and `end` of the kept lines are offsets into it.
  return { ...scan, lines, records: scan.records.slice(dropped), lowest };
}

async function commitLines(
  file: PersistedFile,
  scan: LineScan,
  bytes: Buffer | null,
  records: readonly unknown[],
): Promise<Rev> {
  const to = currentOf(file.row).v;
  // Layout knows a record that stayed by its JSON text, not by identity, so an equal copy keeps
  // its bytes as well.
  const next = layout(scan, records.map(lineText), to);
  // A missing file has null bytes and never matches, so it is created even for an empty list.
  if (bytes?.equals(next)) return revOf(bytes);
  const { lowest } = scan;
  // Comes before the write: if the backup fails, the error leaves the old file in place.
  if (lowest !== null && bytes) await backup(file, lowest, bytes);
  await writeTextAtomic(file.path, next);
  if (lowest !== null) file.log.info("persisted_migrated", { name: file.name, from: lowest, to });
  return revOf(next);
}
