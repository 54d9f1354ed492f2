/*
 * Describes signals/state.json, a small set of switches and last-seen values kept between runs.
 */
import { z } from "zod";
import { units, utcDateTime } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

/**
 * The nullable fields have to be present, with null for no value. The activeDay pattern checks the
 * form only, not whether the day exists.
 */
const P29_V1 = z.object({
  v: z.literal(1),
  enabled: z.boolean(),
  noticeAt: utcDateTime.nullable(),
  firstCounted: z.boolean(),
  lastVersion: units(1, 40).nullable(),
  running: z.boolean(),
  activeDay: z
    .string()
    .regex(/^\d{4}-\d{2}-\d{2}$/)
    .nullable(),
});
export type SignalsStateFile = Stored<typeof P29_V1>;

export const SIGNALS_STATE = {
  id: "P29",
  file: "state.json",
  root: "appData",
  path: "signals/state.json",
  kind: "user",
  shape: "json",
  versions: [{ v: 1, field: "v", schema: P29_V1 }],
  writer: "src/main/services/signals",
  visible: "banner",
  since: null,
} as const satisfies PersistedRow;
