/*
 * Describes the file of remembered approvals: lists of rules by project folder, each rule marked
 * as a grant for the store to read.
 */
import { z } from "zod";
import type { ApprovalRememberKind } from "../../runs/approval-classes.ts";
import { identifier, schemaMarks } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

/**
 * Called once for each kind, so that the `kind` literal and the grant mark cannot be forgotten on
 * one of them.
 */
const ruleOf = <K extends ApprovalRememberKind>(kind: K) =>
  z
    .object({ id: identifier, kind: z.literal(kind), value: z.string(), at: z.string() })
    .register(schemaMarks, { effect: "grant" });

/**
 * Chosen by `kind`: a rule of kind "deny" matches no alternative and fails, rather than being read
 * as a grant.
 */
const approvalRule = z.discriminatedUnion("kind", [
  ruleOf("prefix"),
  ruleOf("read"),
  ruleOf("write"),
]);
export type ApprovalRule = Stored<typeof approvalRule>;

const P08_V1 = z.object({
  version: z.literal(1),
  /** By project folder. Every rule allows something, so a damaged one may be passed over. */
  projects: z.record(
    z.string(),
    z.array(approvalRule).register(schemaMarks, { elements: "tolerant" }),
  ),
});
export type ApprovalRulesFile = Stored<typeof P08_V1>;

export const APPROVAL_RULES = {
  id: "P8",
  file: "approval-rules.json",
  root: "appData",
  path: "approval-rules.json",
  kind: "user",
  shape: "json",
  versions: [{ v: 1, field: "version", schema: P08_V1 }],
  writer: "src/main/services/approvals",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
