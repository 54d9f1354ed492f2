/*
 * Describes the small file that records one update attempt: a version, a time and an optional
 * blocked mark.
 */
import { z } from "zod";
import { LONG_AGO, yes } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

/**
 * The version needs three numbers and may have a suffix: "1.2.3-beta.1" fits, "v1.2.3" and "1.2"
 * do not.
 */
const P13_V1 = z.object({
  v: z.literal(1),
  version: z.string().regex(/^\d{1,9}\.\d{1,9}\.\d{1,9}(?:[-+][0-9A-Za-z.+-]{1,40})?$/),
  at: z.string(),
  blocked: yes.optional(),
});
export type UpdateAttemptFile = Stored<typeof P13_V1>;

export const UPDATE_ATTEMPT = {
  id: "P13",
  file: "update-attempt.json",
  root: "appData",
  path: "update-attempt.json",
  kind: "rebuildable",
  shape: "json",
  versions: [{ v: 1, field: "v", schema: P13_V1 }],
  empty: { v: 1, version: "0.0.0", at: LONG_AGO },
  writer: "src/main/services/app",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
