import type { EventLog } from "@app/shared/log";
import type { PathContext } from "@app/shared/persisted/path-key";
import { parseRow } from "@app/shared/persisted/registry";
import { PersistedError } from "@app/shared/persisted/row";
import type { PathSegments, PersistedRow, UnreadableReason } from "@app/shared/persisted/row";
import { safePath } from "@app/shared/persisted/safe-path";
import { currentOf } from "@app/shared/persisted/version-chain";
import { access, rootOf } from "./writer-access.ts";

/** A moment at which a change can be watched or held up. */
export type ChangePoint = "mutate" | "backup_temp" | "backup_done";

/** One file of a row, as its handle was opened. */
export interface PersistedFile {
  readonly row: PersistedRow;
  readonly path: string;
  /** The only part of the path that is logged. */
  readonly name: string;
  readonly at: PathContext;
  readonly log: EventLog;
  readonly now: () => number;
  readonly report: (reason: UnreadableReason) => void;
  readonly reached: (point: ChangePoint) => Promise<void> | void;
}

const accessTo = ({ row, path }: PersistedFile) => access(row, rootOf(row, path));

export const mayWrite = (file: PersistedFile): boolean => accessTo(file) === "write";

/** The first step of every change. */
export async function requireWriter(file: PersistedFile): Promise<void> {
  const answer = accessTo(file);
  if (answer !== "write") throw new PersistedError(answer, file.row.id);
  await file.reached("mutate");
}

/** The value as it may be written: without members that the row does not know. Anything wrong is refused. */
export function acceptedValue(file: PersistedFile, value: unknown): unknown {
  const { row, at, name, log } = file;
  const proto = protoMember(value, []);
  const check = proto
    ? ({ ok: false, path: safePath(currentOf(row).schema, proto) } as const)
    : parseRow(row, value, at);
  if (check.ok) return check.value;
  log.warn("persisted_write_refused", { name, path: check.path });
  throw new PersistedError("invalid_write", row.id, { path: check.path });
}

/** Where a value holds a member named "__proto__", which would not come back from the file. */
function protoMember(value: unknown, path: PathSegments): PathSegments | null {
  if (typeof value !== "object" || value === null) return null;
  for (const [key, member] of Object.entries(value)) {
    const place = [...path, Array.isArray(value) ? Number(key) : key];
    const found = key === "__proto__" ? place : protoMember(member, place);
    if (found) return found;
  }
  return null;
}

/** Elements or lines that a read had to leave out. They stay in the file. */
export function reportSkipped({ name, log, report }: PersistedFile, count: number): void {
  if (count === 0) return;
  log.warn("persisted_element_unreadable", { name, count });
  report("element");
}
