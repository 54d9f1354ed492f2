import { rm } from "node:fs/promises";
import { PersistedError } from "@app/shared/persisted/row";
import type { RebuildableRow } from "@app/shared/persisted/row";
import { errorCode } from "../log/error-code.ts";
import { jsonText, writeTextAtomic } from "../headless/files/atomic-write.ts";
import { serialized } from "../headless/files/serialized.ts";
import { classify } from "./classify.ts";
import type { Classification, Damaged, Sound } from "./classify.ts";
import { ABSENT, readBytes, revOf } from "./file-bytes.ts";
import type { Rev } from "./file-bytes.ts";
import { backup, moveAside } from "./old-bytes.ts";
import { acceptedValue, mayWrite, reportSkipped, requireWriter } from "./persisted-file.ts";
import type { PersistedFile } from "./persisted-file.ts";
import { restoreElements } from "./tolerant-lists.ts";

/** A file that holds one document. Every call reads the file afresh, one call after another. */
export interface DocumentHandle<Doc> {
  /** No value when there is no file. */
  read(): Promise<{ readonly value?: Doc; readonly rev: Rev }>;
  /** Refused with "changed" when the file is no longer the one that was read. */
  write(value: Doc, rev: Rev): Promise<Rev>;
  /** The change must answer at once. What it throws passes out, and nothing is written. */
  update(
    change: (current: Doc | undefined) => Doc,
  ): Promise<{ readonly value: Doc; readonly rev: Rev }>;
  remove(rev?: Rev): Promise<void>;
}

interface Found {
  readonly bytes: Buffer | null;
  readonly found: Classification;
}

export function documentHandle(file: PersistedFile): DocumentHandle<unknown> {
  const { row } = file;
  const queued = <T>(task: () => Promise<T>) => serialized(file.path, task);
  return {
    read: () => queued(() => read(file)),

    write(value, rev) {
      if (typeof rev !== "string")
        return Promise.reject(new Error(`persisted ${row.id}: write needs the rev of a read`));
      return queued(async () => {
        const before = await begin(file, rev);
        return commit(file, before, acceptedValue(file, value));
      });
    },

    update: (change) =>
      queued(async () => {
        const before = await begin(file);
        const answer = change(currentValue(file, before.found));
        if (answer instanceof Promise) {
          answer.catch(() => undefined); // The caller hears of its mistake, not of this.
          throw new Error(`persisted ${row.id}: update callback must be synchronous`);
        }
        const value = acceptedValue(file, answer);
        return { value, rev: await commit(file, before, value) };
      }),

    remove: (rev) =>
      queued(async () => {
        const { bytes, found } = await begin(file, rev);
        if (!bytes) return;
        if (found.kind !== "bad") return rm(file.path, { force: true });
        logBroken(file, found);
        await moveAside(file, bytes);
      }),
  };
}

async function read(file: PersistedFile): Promise<{ value?: unknown; rev: Rev }> {
  const bytes = await readBytes(file.path);
  const found = classify(file, bytes);
  if (!bytes || found.kind === "missing") return { rev: ABSENT };
  if (found.kind === "bad") {
    if (file.row.kind === "user") refuse(file, found);
    logBroken(file, found);
    const moved = mayWrite(file) && (await moveAside(file, bytes));
    return { value: emptyOf(file.row), rev: moved ? ABSENT : revOf(bytes) };
  }
  if (found.proto) file.report("proto_key");
  reportSkipped(file, found.skipped.length);
  const upgraded = found.owed && !found.proto && mayWrite(file);
  const rev = upgraded ? await writeUpgrade(file, bytes, found) : null;
  return { value: found.value, rev: rev ?? revOf(bytes) };
}

/** Null when the upgrade could not be written: the next change does it, and this read goes on. */
async function writeUpgrade(file: PersistedFile, bytes: Buffer, found: Sound): Promise<Rev | null> {
  try {
    return await commit(file, { bytes, found }, found.value);
  } catch (error) {
    const from = found.owed?.from;
    file.log.warn("persisted_migrate_failed", { name: file.name, from, code: errorCode(error) });
    return null;
  }
}

/** Reads what a change starts from, and refuses the change where the file must stay as it is. */
async function begin(file: PersistedFile, rev?: Rev): Promise<Found> {
  await requireWriter(file);
  const { row, name, log } = file;
  const bytes = await readBytes(file.path);
  if (rev !== undefined && rev !== revOf(bytes)) throw new PersistedError("changed", row.id);
  const found = classify(file, bytes);
  if (found.kind === "bad" && row.kind === "user") refuse(file, found);
  if (found.kind === "ok" && found.proto) {
    file.report("proto_key");
    log.warn("persisted_write_refused", { name, reason: "proto_key" });
    throw new PersistedError("unreadable", row.id, { reason: "proto_key" });
  }
  return { bytes, found };
}

/** A damaged file of the user's is reported and left exactly as it is. */
function refuse({ row, name, log, report }: PersistedFile, bad: Damaged): never {
  const { reason, path, from, raw } = bad;
  if (bad.migrateFailed) log.warn("persisted_migrate_failed", { name, from: from ?? null });
  report(reason);
  throw new PersistedError("unreadable", row.id, {
    reason,
    ...(path !== undefined && { path }),
    ...(from !== undefined && { from }),
    ...(raw !== undefined && { raw }),
  });
}

const logBroken = ({ name, log }: PersistedFile, { reason }: Damaged) =>
  log.warn("persisted_file_broken", { name, reason });

const emptyOf = (row: PersistedFile["row"]) => structuredClone((row as RebuildableRow).empty);

function currentValue({ row }: PersistedFile, found: Classification): unknown {
  if (found.kind === "missing") return undefined;
  return found.kind === "ok" ? found.value : emptyOf(row);
}

/** Writes an accepted value, after what the old bytes are owed. */
async function commit(file: PersistedFile, before: Found, value: unknown): Promise<Rev> {
  const { bytes, found } = before;
  const skipped = found.kind === "ok" ? found.skipped : [];
  const text = jsonText(skipped.length > 0 ? restoreElements(value, skipped) : value);
  if (bytes && found.kind === "bad") {
    logBroken(file, found);
    await moveAside(file, bytes); // Written over if it cannot go: the file can be made again.
  }
  const owed = found.kind === "ok" ? found.owed : null;
  if (bytes && owed) await backup(file, owed.from, bytes);
  await writeTextAtomic(file.path, text);
  if (owed) file.log.info("persisted_migrated", { name: file.name, ...owed });
  return revOf(text);
}
