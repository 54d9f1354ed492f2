/*
 * Describes home.json, which keeps the latest start time and, if there was one, the start before
 * it. The schema checks how each time is written, then startTimes checks that it is a real
 * instant.
 */
import { z } from "zod";
import { ISO_UTC } from "../../ipc/fields.ts";
import { LONG_AGO, isInstant } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PathSegments, PersistedRow } from "../row.ts";

const time = z.string().regex(ISO_UTC);

/** When the program was started, and the time before that. */
const P12_V1 = z.object({ v: z.literal(1), startAt: time, previousStartAt: time.optional() });
export type HomeFile = Stored<typeof P12_V1>;

/**
 * Gives the path of the first bad time, or null when both pass. A missing previousStartAt is no
 * fault, as in the first example, where only startAt is present.
 */
function startTimes({ startAt, previousStartAt }: HomeFile): PathSegments | null {
  if (!isInstant(startAt)) return ["startAt"];
  return previousStartAt === undefined || isInstant(previousStartAt) ? null : ["previousStartAt"];
}

export const HOME = {
  id: "P12",
  file: "home.json",
  root: "appData",
  path: "home.json",
  kind: "rebuildable",
  shape: "json",
  versions: [
    {
      v: 1,
      field: "v",
      schema: P12_V1,
      refine: startTimes,
      examples: [
        { v: 1, startAt: "2026-03-02T01:15:00Z" },
        { v: 1, startAt: "2026-03-03T01:10:00.250Z", previousStartAt: "2026-03-02T01:15:00Z" },
      ],
    },
  ],
  empty: { v: 1, startAt: LONG_AGO },
  writer: "src/main/services/home",
  visible: "banner",
  since: "v0.7.0",
} as const satisfies PersistedRow;
