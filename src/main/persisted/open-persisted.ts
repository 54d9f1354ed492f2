import { basename, resolve } from "node:path";
import type { EventLog } from "@app/shared/log";
import { pathKeyOf, rowOf } from "@app/shared/persisted/registry";
import type { PERSISTED, PersistedDocuments, PersistedId } from "@app/shared/persisted/registry";
import type { PersistedRow, UnreadableReason } from "@app/shared/persisted/row";
import { reportUnreadable } from "./unreadable-files.ts";
import { documentHandle } from "./document-file.ts";
import type { DocumentHandle } from "./document-file.ts";
import { persistedLog } from "./layer-log.ts";
import { lineHandle } from "./line-file.ts";
import type { LineHandle } from "./line-file.ts";
import type { ChangePoint, PersistedFile } from "./persisted-file.ts";

export interface PersistedOptions {
  readonly log?: EventLog;
  readonly now?: () => number;
  readonly reportUnreadable?: (file: string, reason: UnreadableReason) => void;
  /** Awaited at the named points of a change, so that a test can stop it there. */
  readonly at?: (point: ChangePoint) => Promise<void> | void;
}

type LineId = Extract<(typeof PERSISTED)[number], { readonly shape: "lines" }>["id"];

/** What a row's file can be asked for: its one document, or its lines. */
export type PersistedHandle<Id extends PersistedId> = Id extends LineId
  ? LineHandle<PersistedDocuments[Id]>
  : DocumentHandle<PersistedDocuments[Id]>;

/** A row that is known only at run time: a call that its shape has no use for is refused. */
export type AnyPersistedHandle = DocumentHandle<unknown> & LineHandle<unknown>;

const silent: EventLog = { info: () => {}, warn: () => {} };

/**
 * The one way to the files that the store keeps. It touches nothing yet: every operation reads the
 * file afresh, so a handle is cheap and may be opened for each.
 */
export function openPersisted<const Id extends PersistedId>(
  id: Id,
  path: string,
  options?: PersistedOptions,
): PersistedHandle<Id>;
export function openPersisted(
  row: PersistedRow | string,
  path: string,
  options?: PersistedOptions,
): AnyPersistedHandle;
export function openPersisted(
  rowOrId: PersistedRow | string,
  path: string,
  options: PersistedOptions = {},
): AnyPersistedHandle {
  const row = rowOf(rowOrId);
  const { reportUnreadable: tell = reportUnreadable, at: observe } = options;
  const file: PersistedFile = {
    row,
    path: resolve(path),
    name: basename(path),
    at: pathKeyOf(row, path),
    log: options.log ?? persistedLog() ?? silent,
    now: options.now ?? Date.now,
    report: (reason) => {
      if (row.visible === "banner") tell(path, reason);
    },
    reached: (point) => observe?.(point),
  };
  const misuse = (call: string) => () =>
    Promise.reject(new Error(`persisted ${row.id}: ${call} is not a call of a ${row.shape} row`));
  return row.shape === "json"
    ? {
        ...documentHandle(file),
        readLines: misuse("readLines"),
        append: misuse("append"),
        rewrite: misuse("rewrite"),
        dropFirst: misuse("dropFirst"),
      }
    : {
        ...lineHandle(file),
        read: misuse("read"),
        write: misuse("write"),
        update: misuse("update"),
      };
}
