/*
 * Describes previews.json, a list that ties each project id to a process id and a port. Its empty
 * form is a list with no previews, and the schema does not stop a project from appearing twice.
 */
import { z } from "zod";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

const P09_V1 = z.object({
  version: z.literal(1),
  previews: z.array(z.object({ projectId: z.string(), pid: z.number(), port: z.number() })),
});
export type PreviewsFile = Stored<typeof P09_V1>;

export const PREVIEWS = {
  id: "P9",
  file: "previews.json",
  root: "appData",
  path: "previews.json",
  kind: "rebuildable",
  shape: "json",
  versions: [{ v: 1, field: "version", schema: P09_V1 }],
  empty: { version: 1, previews: [] },
  writer: "src/main/services/preview",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
