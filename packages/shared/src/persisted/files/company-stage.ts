import { z } from "zod";
import { EVIDENCE_LEVELS } from "../../ipc/company.ts";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

// The page's guards of the same records bound what one request may carry. These say what a file may
// hold, whichever version wrote it, so neither is made from the other.
const cell = z.union([z.string(), z.number()]);
const answerValue = z.union([z.string(), z.number(), z.array(z.record(z.string(), cell))]);
export type AnswerValue = Stored<typeof answerValue>;

const taskTick = z.object({ done: z.boolean(), note: z.string().optional(), at: z.string() });
export type TaskTick = Stored<typeof taskTick>;

const evidenceMark = z.object({
  level: z.literal(EVIDENCE_LEVELS),
  note: z.string().optional(),
  at: z.string(),
});
export type EvidenceMark = Stored<typeof evidenceMark>;

const P24_V1 = z.object({
  v: z.literal(1),
  n: z.literal([0, 1, 2, 3, 4, 5, 6, 7, 8]),
  answers: z.record(z.string(), answerValue),
  tasks: z.record(z.string(), taskTick),
  passedAt: z.string().optional(),
  updatedAt: z.string(),
  evidence: evidenceMark.optional(),
});
export type StageFile = Stored<typeof P24_V1>;

export const COMPANY_STAGE = {
  id: "P24",
  file: "<n>.json",
  root: "appData",
  path: "company/stages/*.json",
  kind: "user",
  shape: "json",
  versions: [{ v: 1, field: "v", schema: P24_V1, keyField: "n" }],
  writer: "src/main/services/company",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
