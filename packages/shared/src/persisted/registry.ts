import type { Stored } from "./field-checks.ts";
import { APPROVAL_RULES } from "./files/approval-rules.ts";
import { CHAT_HISTORY } from "./files/chat-history.ts";
import { COMPANY_HISTORY } from "./files/company-history.ts";
import { COMPANY_STAGE } from "./files/company-stage.ts";
import { COMPASS } from "./files/compass.ts";
import { GOOGLE_CONFIG } from "./files/google-config.ts";
import { HOME } from "./files/home.ts";
import { POST_LEDGER } from "./files/post-ledger.ts";
import { POST_MANIFEST } from "./files/post-manifest.ts";
import { POST_METRICS } from "./files/post-metrics.ts";
import { PREVIEWS } from "./files/previews.ts";
import { PROFILES } from "./files/profiles.ts";
import { PROJECTS } from "./files/projects.ts";
import { PUBLISH_CONNECTIONS } from "./files/publish-connections.ts";
import { QUOTA_MARKS } from "./files/quota-marks.ts";
import { QUOTA_STATE } from "./files/quota-state.ts";
import { SECRETS } from "./files/secrets.ts";
import { SETTINGS } from "./files/settings.ts";
import { SIGNALS_STATE } from "./files/signals-state.ts";
import { TASKS } from "./files/tasks.ts";
import { TEAM_APP } from "./files/team-app.ts";
import { TEAM_RUN_ARCHIVE, TEAM_STATE } from "./files/team-state-rows.ts";
import { UPDATE_ATTEMPT } from "./files/update-attempt.ts";
import { UPDATE_FAILURES } from "./files/update-failures.ts";
import { WAKE_STATE } from "./files/wake-state.ts";
import * as paths from "./path-key.ts";
import type { PathContext } from "./path-key.ts";
import type { PersistedRow } from "./row.ts";
import * as chain from "./version-chain.ts";
import type { Migrated, RowCheck } from "./version-chain.ts";

/** Every file that the system keeps for itself: in the data folder, in projects and beside posts. */
export const PERSISTED = [
  SETTINGS,
  PROJECTS,
  TASKS,
  CHAT_HISTORY,
  TEAM_STATE,
  TEAM_RUN_ARCHIVE,
  TEAM_APP,
  PROFILES,
  APPROVAL_RULES,
  SECRETS,
  PUBLISH_CONNECTIONS,
  GOOGLE_CONFIG,
  COMPANY_STAGE,
  COMPASS,
  COMPANY_HISTORY,
  POST_LEDGER,
  POST_MANIFEST,
  POST_METRICS,
  PREVIEWS,
  QUOTA_MARKS,
  QUOTA_STATE,
  HOME,
  UPDATE_ATTEMPT,
  UPDATE_FAILURES,
  WAKE_STATE,
  SIGNALS_STATE,
] as const satisfies readonly PersistedRow[];

type Rows = (typeof PERSISTED)[number];
type Current<V extends PersistedRow["versions"]> = V extends readonly [...unknown[], infer Last]
  ? Last
  : never;

export type PersistedId = Rows["id"];

/** The current document, or line, of each row. */
export type PersistedDocuments = {
  readonly [Row in Rows as Row["id"]]: Stored<Current<Row["versions"]>["schema"]>;
};

/** A row, or the id by which callers name it. */
type RowRef = PersistedRow | string;
type DocumentOf<R extends RowRef> = R extends PersistedId ? PersistedDocuments[R] : unknown;

export function rowOf(row: RowRef): PersistedRow {
  if (typeof row !== "string") return row;
  const found = PERSISTED.find(({ id }) => id === row);
  if (!found) throw new Error(`persisted: no row ${row}`);
  return found;
}

/** What the file's path says of its document; throws for a path that is none of the row's. */
export const pathKeyOf = (row: RowRef, file: string): PathContext =>
  paths.pathKeyOf(rowOf(row), file);

/** Checks a document against one version of the row, the current one if none is named. */
export function parseRow<const R extends RowRef>(
  row: R,
  document: unknown,
  at: PathContext,
): RowCheck<DocumentOf<R>>;
export function parseRow(row: RowRef, document: unknown, at: PathContext, v?: number): RowCheck;
export function parseRow(row: RowRef, document: unknown, at: PathContext, v?: number): RowCheck {
  return chain.parseRow(rowOf(row), document, at, v);
}

export const migrateToCurrent = (row: RowRef, document: unknown, at: PathContext): Migrated =>
  chain.migrateToCurrent(rowOf(row), document, at);
