import type { z } from "zod";

/** Why a file of the system's own cannot be used, or only in part. */
export const UNREADABLE_REASONS = [
  "not_json",
  "shape",
  "newer",
  "migrate",
  "proto_key",
  "element",
] as const;

export type UnreadableReason = (typeof UNREADABLE_REASONS)[number];

/** Member names and list indices, from the document down to one place in it. */
export type PathSegments = readonly (string | number)[];

/** One format that a file has had. */
export interface PersistedVersion {
  readonly v: number;
  /** The member that holds the version number; null for a first version without one. */
  readonly field: string | null;
  readonly schema: z.ZodType;
  /** Turns a document of the version before into one of this version. */
  readonly up?: (document: unknown) => unknown;
  /** Answers the first place of a document that breaks a rule between fields. Gets what the schema let through. */
  refine?(document: unknown): PathSegments | null;
  /** Whole documents of this version. */
  readonly examples?: readonly unknown[];
  /** The value at this dotted path equals the key of the file's path. */
  readonly keyField?: string;
}

interface RowFields {
  readonly id: string;
  /** The file's name for people; a part that varies stands in angle brackets. */
  readonly file: string;
  readonly root: "appData" | "project" | "postFolder";
  /** The place below the root; a `*` stands for one or more characters of one segment. */
  readonly path: string;
  readonly shape: "json" | "lines";
  /** Oldest first; the last one is current. */
  readonly versions: readonly PersistedVersion[];
  /** The module that writes the file, or a text that begins with "external": the store only reads it. */
  readonly writer: string;
  /** Damage is shown by the banner, or by the screen that shows the file. */
  readonly visible: "banner" | "in place";
  /** The app version that brought the file. */
  readonly since: string | null;
}

/** The user's data: a damaged file is refused and reported, never moved or written over. */
export interface UserRow extends RowFields {
  readonly kind: "user";
}

/** A file that can be made again: a damaged one is moved aside and read as `empty`. */
export interface RebuildableRow extends RowFields {
  readonly kind: "rebuildable";
  readonly empty: unknown;
}

/** One kind of file that the system keeps for itself. */
export type PersistedRow = UserRow | RebuildableRow;

export const PERSISTED_ERROR_CODES = [
  "unreadable",
  "newer",
  "migrate",
  "read_only",
  "locked",
  "changed",
  "invalid_write",
] as const;

export type PersistedErrorCode = (typeof PERSISTED_ERROR_CODES)[number];

export interface PersistedErrorFields {
  readonly reason?: UnreadableReason;
  /** The settings document as parsed, so that the work folder can still be taken from it. */
  readonly raw?: unknown;
  /** The version that was read. */
  readonly from?: number;
  /** The version that the failing upgrade step was to reach. */
  readonly step?: number;
  /** The first failing place, never a value; empty for the document itself. */
  readonly path?: string;
}

/** A damaged file or a forbidden write. */
export class PersistedError extends Error {
  override readonly name = "PersistedError";
  readonly code: PersistedErrorCode;
  /** The row's id, or "-" where the whole process is refused. */
  readonly row: string;
  declare readonly reason?: UnreadableReason;
  declare readonly raw?: unknown;
  declare readonly from?: number;
  declare readonly step?: number;
  declare readonly path?: string;

  constructor(
    code: PersistedErrorCode,
    row: string,
    fields: PersistedErrorFields = {},
    options?: ErrorOptions,
  ) {
    super(messageOf(code, row, fields), options);
    this.code = code;
    this.row = row;
    if (fields.reason !== undefined) this.reason = fields.reason;
    if (fields.raw !== undefined) this.raw = fields.raw;
    if (fields.from !== undefined) this.from = fields.from;
    if (fields.step !== undefined) this.step = fields.step;
    if (fields.path !== undefined) this.path = fields.path;
  }
}

function messageOf(code: PersistedErrorCode, row: string, fields: PersistedErrorFields): string {
  const { reason, step, path } = fields;
  const why = reason === undefined ? "" : `/${reason}`;
  const during = step === undefined ? "" : ` (step to v${step})`;
  const where = path === undefined ? "" : ` at ${path || "(root)"}`;
  return `persisted ${row}: ${code}${why}${during}${where}`;
}
