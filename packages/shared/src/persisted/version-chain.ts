/*
 * Finds out which version a document has, checks it against a version's schema and rules, and
 * lifts it step by step to the current one. The row is tested for consistent versions before its
 * list is used, and a row that passed is remembered. A bad document ends in a PersistedError or a
 * failed RowCheck, a badly defined row in a plain Error. Migration works on clones and checks the
 * outcome of each step, but a document that is already current comes back unchecked, so parseRow
 * must follow.
 */
import { isRecord } from "../ipc/guard-kit.ts";
import { NestedTooDeep } from "./field-checks.ts";
import type { PathContext } from "./path-key.ts";
import { PersistedError } from "./row.ts";
import type { PathSegments, PersistedRow, PersistedVersion } from "./row.ts";
import { safePath } from "./safe-path.ts";

export type RowCheck<T = unknown> =
  | { readonly ok: true; readonly value: T }
  /** Where the check failed, as a safe path. */
  | { readonly ok: false; readonly path: string };

/** A document that was brought to the current version, but not yet checked there. */
export interface Migrated {
  readonly value: unknown;
  readonly from: number;
  readonly to: number;
}

/**
 * Holds rows by identity, without keeping them alive. A row whose versions change after it passed
 * isn't tested again.
 */
const sound = new WeakSet<PersistedRow>();

/** A row that breaks the version rules is our own mistake, never a damaged file. */
function checked(row: PersistedRow): PersistedRow {
  if (sound.has(row)) return row;
  const fault = (text: string) => new Error(`persisted ${row.id}: ${text}`);
  if (row.versions.length === 0) throw fault("no version");
  for (const [position, { v, field }] of row.versions.entries()) {
    // Versions must run 1, 2, 3 without a gap, because versionAt finds version v at index v - 1.
    const expected = position + 1;
    if (v !== expected) throw fault(`version ${expected} expected, found ${v}`);
    if (expected > 1 && field === null) throw fault(`version ${v} has no version field`);
  }
  sound.add(row);
  return row;
}

export const versionAt = (row: PersistedRow, v: number): PersistedVersion | null =>
  checked(row).versions[v - 1] ?? null;

export const currentOf = (row: PersistedRow): PersistedVersion => checked(row).versions.at(-1)!;

export function versionOf(row: PersistedRow, document: unknown): number {
  const unreadable = () => new PersistedError("unreadable", row.id, { reason: "shape" });
  const { versions } = checked(row);
  if (!isRecord(document)) throw unreadable();
  // The field may have another name in later versions, so the newest version whose field the
  // document has decides where the number is read. The number itself may still be any other
  // version.
  const field = versions.findLast(
    (one) => one.field !== null && Object.hasOwn(document, one.field),
  )?.field;
  if (typeof field !== "string") {
    if (versions[0]!.field === null) return 1;
    throw unreadable();
  }
  const v = document[field];
  // There is no upper bound here; migrateToCurrent reports a number above the current version as
  // newer. 2 ** 53 fails because it is no safe integer.
  if (!Number.isSafeInteger(v) || (v as number) < 1) throw unreadable();
  return v as number;
}

/** The value at a dotted path of member names; lists are not looked into. */
function valueAt(document: unknown, path: string): unknown {
  let value = document;
  // Only own members count, so a name such as "constructor" doesn't reach the prototype.
  for (const name of path.split("."))
    value = isRecord(value) && Object.hasOwn(value, name) ? value[name] : undefined;
  return value;
}

/** Whether the document is the one that the file's name promises. */
function checkKey({ keyField }: PersistedVersion, document: unknown, at: PathContext): boolean {
  if (keyField === undefined) return true;
  const value = valueAt(document, keyField);
  // The path's key is text, so a number is compared in its written form: 3 matches "3". A row with
  // a keyField fails whenever the path gave no key.
  return at.key !== null && at.key === (Number.isFinite(value) ? String(value) : value);
}

function segmentsOf(row: PersistedRow, answer: unknown): PathSegments {
  // Array.from turns holes into undefined, which every() would otherwise skip. An answer that is
  // no list becomes [null] and so fails the test below. An empty list passes and means the
  // document itself.
  const segments: readonly unknown[] = Array.isArray(answer) ? Array.from(answer) : [null];
  const isSegment = (part: unknown): part is string | number =>
    typeof part === "string" || (Number.isSafeInteger(part) && (part as number) >= 0);
  if (segments.every(isSegment)) return segments;
  throw new Error(`persisted ${row.id}: refine answered something other than path segments`);
}

/** Checks a document against one version, the current one if none is named. */
export function parseRow(
  row: PersistedRow,
  document: unknown,
  at: PathContext,
  v = currentOf(row).v,
): RowCheck {
  const version = versionAt(row, v);
  if (!version) throw new Error(`persisted ${row.id}: no version ${v}`);
  const failing = (segments: PathSegments): RowCheck => ({
    ok: false,
    path: safePath(version.schema, segments),
  });
  try {
    const parsed = version.schema.safeParse(document);
    if (!parsed.success) return failing((parsed.error.issues[0]?.path ?? []) as PathSegments);
    // The key field's path comes from the row's definition, not from the document, so it needs no
    // safePath.
    if (!checkKey(version, parsed.data, at)) return { ok: false, path: version.keyField! };
    const broken = version.refine?.(parsed.data) ?? null;
    return broken === null ? { ok: true, value: parsed.data } : failing(segmentsOf(row, broken));
  } catch (error) {
    // Only too deep nesting counts as a fault of the document. Other errors, such as the one from
    // segmentsOf, go on to the caller.
    if (error instanceof NestedTooDeep) return { ok: false, path: "" };
    throw error;
  }
}

/** Brings a document to the current version, one checked step at a time. */
export function migrateToCurrent(row: PersistedRow, document: unknown, at: PathContext): Migrated {
  const to = currentOf(row).v;
  const from = versionOf(row, document);
  if (from > to) throw new PersistedError("newer", row.id, { reason: "newer", from });
  const version = versionAt(row, from)!;
  // The key is compared before any step runs, on the document as read and with the field of its
  // own version.
  if (!checkKey(version, document, at))
    throw new PersistedError("unreadable", row.id, {
      reason: "shape",
      from,
      path: version.keyField!,
    });
  let value = document;
  // From 1 to 5 this runs steps 2, 3, 4 and 5, each on the result of the one before.
  for (let step = from + 1; step <= to; step++) value = upgraded(row, value, at, from, step);
  return { value, from, to };
}

function upgraded(
  row: PersistedRow,
  document: unknown,
  at: PathContext,
  from: number,
  step: number,
): unknown {
  const failed = { reason: "migrate", from, step } as const;
  const { up } = versionAt(row, step)!;
  if (!up) throw new PersistedError("migrate", row.id, failed);
  let value: unknown;
  try {
    // The step gets a clone, so it may change its argument without touching the caller's document.
    value = up(structuredClone(document));
  } catch (cause) {
    throw new PersistedError("migrate", row.id, failed, { cause });
  }
  const result = parseRow(row, value, at, step);
  if (!result.ok) throw new PersistedError("migrate", row.id, { ...failed, path: result.path });
  // Returns what the step made, not the schema's output, so members that the schema would strip
  // are still there for the next step.
  return value;
}
