import { migrateToCurrent, parseRow } from "@app/shared/persisted/registry";
import { PersistedError } from "@app/shared/persisted/row";
import type { PersistedErrorFields, UnreadableReason } from "@app/shared/persisted/row";
import { safePath } from "@app/shared/persisted/safe-path";
import { currentOf } from "@app/shared/persisted/version-chain";
import { parseJson } from "./file-bytes.ts";
import type { PersistedFile } from "./persisted-file.ts";
import { hasTolerant, splitElements } from "./tolerant-lists.ts";
import type { SkippedElement } from "./tolerant-lists.ts";

export interface Damaged extends Pick<PersistedErrorFields, "path" | "from" | "raw"> {
  readonly kind: "bad";
  readonly reason: UnreadableReason;
  readonly migrateFailed?: true;
}

export interface Sound {
  readonly kind: "ok";
  /** The document, checked at the current version. */
  readonly value: unknown;
  /** The file holds a member named "__proto__"; the value does not. */
  readonly proto: boolean;
  /** The upgrade that is not in the file yet. */
  readonly owed: { readonly from: number; readonly to: number } | null;
  readonly skipped: readonly SkippedElement[];
}

/** What the bytes of a one-document file are worth. */
export type Classification = { readonly kind: "missing" } | Damaged | Sound;

/** People choose their work folder in the settings: it is still taken from a damaged file. */
const KEEPS_RAW = "P1";

export function classify({ row, at }: PersistedFile, bytes: Buffer | null): Classification {
  if (!bytes) return { kind: "missing" };
  const parsed = parseJson(bytes);
  if (!parsed) return { kind: "bad", reason: "not_json" };
  const { value: document, proto } = parsed;
  const bad = (reason: UnreadableReason, more: Partial<Damaged> = {}): Damaged => ({
    ...more,
    kind: "bad",
    reason,
    ...(row.id === KEEPS_RAW && { raw: document }),
  });
  if (proto && row.kind === "rebuildable") return bad("proto_key");

  let migrated;
  try {
    migrated = migrateToCurrent(row, document, at);
  } catch (error) {
    if (!(error instanceof PersistedError)) throw error;
    const { code, reason = "shape", path, from } = error;
    return bad(reason, {
      ...(path !== undefined && { path }),
      ...(from !== undefined && { from }),
      ...(code === "migrate" && { migrateFailed: true }),
    });
  }
  const { from, to } = migrated;
  const { schema } = currentOf(row);
  // An upgrade step has checked its whole answer already: there is nothing to leave out.
  const split =
    from === to && hasTolerant(schema)
      ? splitElements(schema, migrated.value)
      : { doc: migrated.value, skipped: [], hard: null };
  if (split.hard) return bad("shape", { path: safePath(schema, split.hard), from });
  const check = parseRow(row, split.doc, at);
  if (!check.ok) return bad("shape", { path: check.path, from });
  const owed = from === to ? null : { from, to };
  return { kind: "ok", value: check.value, proto, owed, skipped: split.skipped };
}
