/*
 * Describes the file that counts update failures, with the times of the first and the last.
 */
import { z } from "zod";
import { LONG_AGO, utcDateTime } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

/**
 * The count is a whole number from 0 to 1,000,000, both included. Nothing here checks that firstAt
 * comes before lastAt.
 */
const P14_V1 = z.object({
  v: z.literal(1),
  count: z.int().min(0).max(1_000_000),
  firstAt: utcDateTime,
  lastAt: utcDateTime,
});
export type UpdateFailuresFile = Stored<typeof P14_V1>;

export const UPDATE_FAILURES = {
  id: "P14",
  file: "update-failures.json",
  root: "appData",
  path: "update-failures.json",
  kind: "rebuildable",
  shape: "json",
  versions: [{ v: 1, field: "v", schema: P14_V1 }],
  empty: { v: 1, count: 0, firstAt: LONG_AGO, lastAt: LONG_AGO },
  writer: "src/main/services/app",
  visible: "banner",
  since: null,
} as const satisfies PersistedRow;
