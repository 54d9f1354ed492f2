/*
 * Describes quota.json, a map from profile id to a mark with its times. The at time is required
 * while until may be missing, so a reader must cope with a mark that gives no end.
 */
import { z } from "zod";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

/** Accounts that ran out, by profile id, and until when. */
const P10_V1 = z.object({
  v: z.literal(1),
  profiles: z.record(z.string(), z.object({ until: z.string().optional(), at: z.string() })),
});
export type QuotaMarksFile = Stored<typeof P10_V1>;

export const QUOTA_MARKS = {
  id: "P10",
  file: "quota.json",
  root: "appData",
  path: "quota.json",
  kind: "rebuildable",
  shape: "json",
  versions: [{ v: 1, field: "v", schema: P10_V1 }],
  empty: { v: 1, profiles: {} },
  writer: "src/main/services/accounts",
  visible: "banner",
  since: "v0.5.0",
} as const satisfies PersistedRow;
