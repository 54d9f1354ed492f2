/*
 * Describes metrics.json, the figures last fetched for posts and whether they could be had. The
 * schema limits names, values and time formats, and metricsRules then makes the state agree with
 * the rest. An "ok" record may carry figures and their own time, while an "unavailable" one
 * carries neither.
 */
import { z } from "zod";
import { ISO_UTC } from "../../ipc/fields.ts";
import { METRICS_TIME, POST_METRIC_NAMES } from "../../publish/post-metrics.ts";
import { LONG_AGO, firstRepeated, isInstant, units } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PathSegments, PersistedRow } from "../row.ts";

/** The page's view of the figures is a record of its own, and may change while this file stays readable. */
const P20_V1 = z.object({
  v: z.literal(1),
  fetchedAt: z.string().regex(ISO_UTC),
  connectionIds: z.array(z.string()),
  state: z.enum(["ok", "unavailable"]),
  metrics: z
    .array(z.object({ name: z.enum(POST_METRIC_NAMES), value: z.int().min(1) }))
    .max(POST_METRIC_NAMES.length),
  updatedAt: units(0, 64).regex(METRICS_TIME).optional(),
});
/**
 * A value is a whole number from 1 up, so a figure of zero cannot be stored; its entry has to be
 * left out.
 */
export type PostMetricsFile = Stored<typeof P20_V1>;

/**
 * The times are checked first, whatever the state. An updatedAt may carry an offset: in the
 * example 15:00 at +07:00 is 08:00 UTC, a quarter of an hour before fetchedAt.
 */
function metricsRules(file: PostMetricsFile): PathSegments | null {
  const { fetchedAt, updatedAt, state, metrics } = file;
  if (!isInstant(fetchedAt)) return ["fetchedAt"];
  if (updatedAt !== undefined && !isInstant(updatedAt)) return ["updatedAt"];
  // The length limit in the schema alone would let one name appear twice, so repeats are looked
  // for here. An empty list is still "ok".
  if (state === "ok") {
    const again = firstRepeated(metrics.map(({ name }) => name));
    return again === null ? null : ["metrics", again, "name"];
  }
  if (metrics.length > 0) return ["metrics"];
  return updatedAt === undefined ? null : ["updatedAt"];
}

/**
 * The empty value must pass metricsRules as well, which is why it pairs "unavailable" with no
 * metrics and no updatedAt.
 */
export const POST_METRICS = {
  id: "P20",
  file: "metrics.json",
  root: "appData",
  path: "publish/metrics.json",
  kind: "rebuildable",
  shape: "json",
  versions: [
    {
      v: 1,
      field: "v",
      schema: P20_V1,
      refine: metricsRules,
      examples: [
        {
          v: 1,
          fetchedAt: "2026-03-02T08:15:00.000Z",
          connectionIds: ["c-1"],
          state: "ok",
          metrics: [
            { name: "reach", value: 1_250 },
            { name: "comments", value: 8 },
          ],
          updatedAt: "2026-03-02T15:00:00.123456+07:00",
        },
      ],
    },
  ],
  empty: { v: 1, fetchedAt: LONG_AGO, connectionIds: [], state: "unavailable", metrics: [] },
  writer: "src/main/services/publish",
  visible: "banner",
  since: "v0.7.0",
} as const satisfies PersistedRow;
