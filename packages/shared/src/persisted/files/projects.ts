/*
 * Describes projects.json, the list of known projects with their folder paths. The schema looks at
 * each record alone, so it does not notice two records with one id or path.
 */
import { z } from "zod";
import { yes } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

/**
 * The templateId, hidden and loose keys may be absent, and a record without them passes.
 */
const projectRecord = z.object({
  id: z.string(),
  title: z.string(),
  path: z.string(),
  createdAt: z.string(),
  templateId: z.string().optional(),
  hidden: yes.optional(),
  loose: yes.optional(),
});
export type ProjectRecord = Stored<typeof projectRecord>;

const P02_V1 = z.object({ version: z.literal(1), projects: z.array(projectRecord) });
export type ProjectsFile = Stored<typeof P02_V1>;

export const PROJECTS = {
  id: "P2",
  file: "projects.json",
  root: "appData",
  path: "projects.json",
  kind: "user",
  shape: "json",
  versions: [{ v: 1, field: "version", schema: P02_V1 }],
  writer: "src/main/services/projects",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
