/*
 * Describes quota/state.json, which keeps for each profile up to two usage windows, when they were
 * noted and which tool they came from. Either window may be missing, and so may the disabled part,
 * which the empty value leaves out.
 */
import { z } from "zod";
import { yes } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

/**
 * The usedPct runs from 0 to 100, both included. When absent it means no figure was stored, which
 * is not the same as 0.
 */
const storedWindow = z.object({
  usedPct: z.number().min(0).max(100).optional(),
  resetsAt: z.string().optional(),
  other: yes.optional(),
});
export type StoredWindow = Stored<typeof storedWindow>;

/** How much each account had used when its tool last told. */
const P11_V1 = z.object({
  version: z.literal(1),
  profiles: z.record(
    z.string(),
    z.object({
      fiveHour: storedWindow.optional(),
      weekly: storedWindow.optional(),
      at: z.string(),
      source: z.enum(["claude", "codex", "agy"]),
    }),
  ),
  disabled: z.object({ claudeUsage: z.string().optional() }).optional(),
});
export type QuotaStateFile = Stored<typeof P11_V1>;

export const QUOTA_STATE = {
  id: "P11",
  file: "state.json",
  root: "appData",
  path: "quota/state.json",
  kind: "rebuildable",
  shape: "json",
  versions: [{ v: 1, field: "version", schema: P11_V1 }],
  empty: { version: 1, profiles: {} },
  writer: "src/main/services/accounts",
  visible: "banner",
  since: "v0.7.0",
} as const satisfies PersistedRow;
