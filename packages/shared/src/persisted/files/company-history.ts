import { z } from "zod";
import { HISTORY_WHO } from "../../ipc/company.ts";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

const entryId = z.string().regex(/^[A-Za-z0-9_-]{1,60}$/);

/** One change of the company's files; `before` names the copy of the file as it was, if there was one. */
const P26_V1 = z.object({
  id: entryId,
  at: z.string(),
  who: z.enum(HISTORY_WHO),
  file: z
    .string()
    .regex(
      /^(?:stages\/[0-8]\.json|stage-[0-8]\.md|summary\.md|drafts\/stage-[0-8]\/[a-z][A-Za-z0-9]{0,39}\.md)$/,
    ),
  section: z.string(),
  before: entryId.nullable(),
});
export type HistoryEntry = Stored<typeof P26_V1>;

export const COMPANY_HISTORY = {
  id: "P26",
  file: "history.jsonl",
  root: "appData",
  path: "company/history.jsonl",
  kind: "user",
  shape: "lines",
  versions: [{ v: 1, field: null, schema: P26_V1 }],
  writer: "src/main/services/company",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
