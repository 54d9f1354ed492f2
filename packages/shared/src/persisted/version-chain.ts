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

type JsonObject = Readonly<Record<string, unknown>>;

const isObject = (value: unknown): value is JsonObject =>
  typeof value === "object" && value !== null && !Array.isArray(value);

const sound = new WeakSet<PersistedRow>();

/** A row that breaks the version rules is our own mistake, never a damaged file. */
function checked(row: PersistedRow): PersistedRow {
  if (sound.has(row)) return row;
  const fault = (text: string) => new Error(`persisted ${row.id}: ${text}`);
  if (row.versions.length === 0) throw fault("no version");
  for (const [position, { v, field }] of row.versions.entries()) {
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
  if (!isObject(document)) throw unreadable();
  const field = versions.findLast(
    (one) => one.field !== null && Object.hasOwn(document, one.field),
  )?.field;
  if (typeof field !== "string") {
    if (versions[0]!.field === null) return 1;
    throw unreadable();
  }
  const v = document[field];
  if (!Number.isSafeInteger(v) || (v as number) < 1) throw unreadable();
  return v as number;
}

/** Whether the document is the one that the file's name promises. */
function keyFits({ keyField }: PersistedVersion, document: unknown, at: PathContext): boolean {
  if (keyField === undefined) return true;
  let value = document;
  for (const name of keyField.split("."))
    value = isObject(value) && Object.hasOwn(value, name) ? value[name] : undefined;
  return at.key !== null && at.key === (Number.isFinite(value) ? String(value) : value);
}

function brokenRule(row: PersistedRow, version: PersistedVersion, document: unknown) {
  const answer: PathSegments | null | undefined = version.refine?.(document);
  if (answer === null || answer === undefined) return null;
  const isSegment = (part: unknown) =>
    typeof part === "string" || (Number.isSafeInteger(part) && (part as number) >= 0);
  const segments = Array.isArray(answer) ? Array.from<string | number>(answer) : [];
  if (!Array.isArray(answer) || !segments.every(isSegment))
    throw new Error(`persisted ${row.id}: refine answered something other than path segments`);
  return segments;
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
    if (!keyFits(version, parsed.data, at)) return { ok: false, path: version.keyField! };
    const broken = brokenRule(row, version, parsed.data);
    return broken ? failing(broken) : { ok: true, value: parsed.data };
  } catch (error) {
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
  if (!keyFits(version, document, at))
    throw new PersistedError("unreadable", row.id, {
      reason: "shape",
      from,
      path: version.keyField!,
    });
  let value = document;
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
    value = up(structuredClone(document));
  } catch {
    throw new PersistedError("migrate", row.id, failed);
  }
  const result = parseRow(row, value, at, step);
  if (!result.ok) throw new PersistedError("migrate", row.id, { ...failed, path: result.path });
  return value;
}
