import { z } from "zod";
import { exactInt, yes } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

/** A job that was split into parts, each a run of its own. */
const jobMeta = z.object({
  sha: z.string(),
  total: exactInt,
  index: exactInt,
  partRunIds: z.array(z.string()),
  ended: z.enum(["passed", "stopped", "decision"]).optional(),
});
export type JobMeta = Stored<typeof jobMeta>;

/** What the program notes of a project's team runs, both by run id. */
const P07_V1 = z.object({
  version: z.literal(1),
  runs: z.record(
    z.string(),
    z.object({
      screenshots: z.array(z.string()).optional(),
      decision: z.string().optional(),
      stopped: yes.optional(),
    }),
  ),
  jobs: z.record(z.string(), jobMeta).optional(),
});
export type TeamAppFile = Stored<typeof P07_V1>;

export const TEAM_APP = {
  id: "P7",
  file: "app.json",
  root: "project",
  path: ".team/app.json",
  kind: "user",
  shape: "json",
  versions: [{ v: 1, field: "version", schema: P07_V1 }],
  writer: "src/main/services/team",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
