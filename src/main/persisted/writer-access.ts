import { resolve } from "node:path";
import { rowOf } from "@app/shared/persisted/registry";
import { PersistedError } from "@app/shared/persisted/row";
import type { PersistedRow } from "@app/shared/persisted/row";
import { sameFolder } from "../headless/files/same-folder.ts";
import { acceptedGrants } from "./accepted-grants.ts";

export type Access = "write" | "read_only" | "locked";

/** The folder that the row's path starts from. */
export function rootOf(row: PersistedRow, file: string): string {
  return resolve(file, ...row.path.split("/").map(() => ".."));
}

/** What this process may do with the row's files below the root. */
export function access(row: PersistedRow, root: string): Access {
  if (row.writer.startsWith("external") || acceptedGrants.size === 0) return "read_only";
  if (row.root === "postFolder") return "write";
  const covered = Array.from(acceptedGrants).some(
    (grant) => grant.held() && grant.kind === row.root && sameFolder(grant.dir, root),
  );
  return covered ? "write" : "locked";
}

/** Throws what a change of the file would throw for want of the right to write it. */
export function assertPersistedWritable(rowId: string, file: string): void {
  const row = rowOf(rowId);
  const answer = access(row, rootOf(row, file));
  if (answer !== "write") throw new PersistedError(answer, row.id);
}
