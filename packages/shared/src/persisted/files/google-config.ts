/*
 * Describes config.json, which holds one optional on-off flag. The schema has no version key,
 * which is why field is null, and the flag may be left out.
 */
import { z } from "zod";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

/** Written by hand, by whoever looks after the computer. */
const P22_V1 = z.object({ googleSubscriptionEnabled: z.boolean().optional() });
export type GoogleConfig = Stored<typeof P22_V1>;

export const GOOGLE_CONFIG = {
  id: "P22",
  file: "config.json",
  root: "appData",
  path: "config.json",
  kind: "user",
  shape: "json",
  versions: [{ v: 1, field: null, schema: P22_V1 }],
  writer: "external",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
