/*
 * Defines the stored shape of a team run in both versions, together with the types that the rest
 * of the program takes from it. Parts that are alike are written once, as plain field objects or
 * as functions that take the differing schema, and are then built into each version. An edit to
 * such a shared part therefore also changes which version 1 files can still be read. The schemas
 * check fields one at a time; agreement between fields is left to the rules of the row.
 */
import { z } from "zod";
import {
  TEAM_QUESTION_MAX,
  TEAM_STOP_ACTIONS,
  TEAM_STOP_REASONS,
  TEAM_WEIGHTS_VIEW,
  TESTER_KINDS,
} from "../../ipc/team.ts";
import { RUN_ROLES } from "../../runs/adapter.ts";
import { ERROR_CATEGORIES, PROVIDERS, RATE_LIMIT_WINDOWS } from "../../runs/run-events.ts";
import { TEAM_STATE_NAMES } from "../../team/team-phase.ts";
import { anyJson, count, countFrom, exactInt, units, yes } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";

const text = z.string();
const texts = z.array(text);
const role = z.enum(RUN_ROLES);
const provider = z.enum(PROVIDERS);
const stopAction = z.enum(TEAM_STOP_ACTIONS);
/**
 * Spelled out here and not taken from the shared list, so that new state names do not change what
 * a version 1 file may hold. The upgrade turns "needs_decision" into "stopped".
 */
const stateV1 = z.enum([
  "brief",
  "planned",
  "approved",
  "building",
  "built",
  "evidence_ready",
  "passed",
  "failed",
  "needs_decision",
  "paused_quota",
  "paused_account",
]);
const stateV2 = z.enum(TEAM_STATE_NAMES);

const contractV1 = z.literal(1);
/**
 * Version 2 also takes 1, because the upgrade raises only the contractVersion of the state and
 * leaves the number inside the checklist and the evidence bundles as it was.
 */
const contractV2 = z.literal([1, 2]);

/** How an item of the checklist is checked; which fields belong to which kind is the team's own check. */
const CHECK = z.object({
  kind: z.enum(["command", "file_contains", "http_ok", "review"]),
  argv: texts.optional(),
  expect_exit: exactInt.optional(),
  timeout_s: exactInt.optional(),
  path: text.optional(),
  text: text.optional(),
  url: text.optional(),
  look_for_vi: text.optional(),
});

/**
 * The contract number may be absent in a checklist, whereas an evidence bundle has to carry it.
 */
const checklistOf = <C extends z.ZodType>(contract: C) =>
  z.object({
    contract_version: contract.optional(),
    title_vi: text.optional(),
    goal_vi: text.optional(),
    plan: z.array(z.object({ step: z.number(), what_vi: text, files: texts })).optional(),
    checklist: z.array(z.object({ id: text, text_vi: text, check: CHECK })),
    out_of_scope_vi: texts.optional(),
    parts: z.array(z.object({ title_vi: text, steps: z.array(count), items: texts })).optional(),
  });

/**
 * One flat shape for the results of the different kinds of check, which is why most fields are
 * optional. "review" is a kind of check but not of evidence, so no row can claim it.
 */
const EVIDENCE_ROW = z.object({
  id: text,
  item: text,
  kind: z.enum(["command", "file_contains", "http_ok"]),
  ok: z.boolean(),
  argv: texts.optional(),
  expect_exit: z.number().optional(),
  exit: z.number().nullable().optional(),
  timed_out: z.boolean().optional(),
  seconds: z.number().optional(),
  output_tail: text.optional(),
  error: text.optional(),
  program: text.optional(),
  path: text.optional(),
  text: text.optional(),
  found: z.boolean().optional(),
  line: z.number().optional(),
  missing: z.boolean().optional(),
  url: text.optional(),
  status: z.number().nullable().optional(),
});

const bundleOf = <C extends z.ZodType>(contract: C) =>
  z.object({
    contract_version: contract,
    round: count,
    changed_files: texts,
    diff_stat: text,
    diff: text,
    evidence: z.array(EVIDENCE_ROW),
  });

/** What an AI answered, as it came. */
const output = { text, structured: anyJson.optional() };
/**
 * Null stands for no output at all; when there is one, its kind and sameFamily have to be given.
 */
const TESTER_OUTPUT = z
  .object({ kind: z.enum(TESTER_KINDS), sameFamily: z.boolean(), ...output })
  .nullable();

/**
 * The upgrade reads these names: "missing" and "no_evidence" make a failed item "unverified".
 */
const OVERRIDE = z.enum(["missing", "check_failed", "no_evidence"]).nullable();

const ITEM_V1 = z.object({
  id: text,
  result: z.enum(["pass", "fail"]),
  evidence: texts,
  invalid_refs: texts,
  reason_vi: text,
  override: OVERRIDE,
});
/**
 * Kind is optional here because only failed items have one; the rules of the row enforce that
 * link.
 */
const ITEM_V2 = z.object({
  ...ITEM_V1.shape,
  kind: z.enum(["wrong_work", "unverified", "broken_check"]).optional(),
  independent: z.literal(false).optional(),
  rechecked: yes.optional(),
});

/**
 * Fields common to the rounds of both versions. A round's number starts at 1, while the state's
 * own round may be 0 before the first one.
 */
const judged = {
  round: z.int().min(1),
  invalidVerdicts: count,
  testerOutput: TESTER_OUTPUT,
  testerKind: z.enum(TESTER_KINDS).nullable(),
  sameFamily: z.boolean(),
  overall: z.enum(["pass", "fail"]).nullable(),
  summaryVi: text.nullable(),
  selfFix: yes.optional(),
  selfFixClaim: text.optional(),
};
const ROUND_V1 = z.object({
  ...judged,
  evidence: bundleOf(contractV1).nullable(),
  items: z.array(ITEM_V1).nullable(),
});
/**
 * Of the fields added since version 1, only leadInvalid is required, so it is the only one the
 * upgrade has to fill in on a round. It stays within 0 to 2.
 */
const ROUND_V2 = z.object({
  ...judged,
  evidence: bundleOf(contractV2).nullable(),
  items: z.array(ITEM_V2).nullable(),
  leadOutput: z.object(output).nullable().optional(),
  leadInvalid: z.int().min(0).max(2),
  recheck: z
    .object({ items: texts, files: z.record(z.string(), texts), byUser: z.boolean() })
    .optional(),
  followUp: z.literal(1).optional(),
});

const USAGE = z.object({
  inTok: count,
  outTok: count,
  cacheTok: count,
  costUsd: z.number().min(0).optional(),
  costUnknown: yes.optional(),
  costUnknownModel: text.optional(),
});

/**
 * A note is either an answered question or a revision. The never field keeps the two apart: a
 * revision that also has a question but no answer fits neither, and code can tell them apart by
 * looking at question.
 */
const PLAN_NOTE = z.union([
  z.object({ question: text, answer: text }),
  z.object({
    revise: text,
    previousTitle: text,
    previousSteps: texts,
    question: z.never().optional(),
  }),
]);

/**
 * Takes the state names of its version, so a version 1 pause may still resume to "needs_decision"
 * if the old file says so. Pause states pass here too and are refused later by the rules.
 */
const pauseOf = <S extends z.ZodType>(state: S) =>
  z.object({
    reason: z.enum(["quota", "account_restricted"]),
    resumeTo: state,
    role,
    profileId: text,
    provider,
    resetAt: text.optional(),
    window: z.enum(RATE_LIMIT_WINDOWS).optional(),
  });

/**
 * Apart from the model's own name, fields are nullable and not optional: a stop has to spell out
 * what it does not have, and leaving a key out fails the parse.
 */
const STOP = z.object({
  reason: z.enum(TEAM_STOP_REASONS),
  model: z.object({ provider, profileId: text, model: text.optional() }),
  cause_vi: text.nullable(),
  causeKey: text.nullable(),
  recommend: stopAction.nullable(),
  offered: z.array(stopAction),
  profile: text.nullable(),
  question_vi: text.nullable(),
  repairedSha: text.nullable(),
  repaired: z.object({ id: text, check: CHECK }).nullable(),
  resumeTo: stateV2.nullable(),
  decided: stopAction.nullable(),
});

/**
 * Top-level fields that both versions hold unchanged, which lets the upgrade copy them as they
 * are. A new required field here would make older files of both versions unreadable.
 */
const COMMON = {
  runId: text,
  round: z.int().min(0),
  brief: text,
  roles: z.object({ pm: text, builder: text, tester: text }),
  checklistSha: text.nullable(),
  approvedSha: text.nullable(),
  savepoints: z.array(
    z.object({ round: z.int().min(1), before: text.nullable(), after: text.nullable() }),
  ),
  claims: z.array(z.object({ round: count, text })),
  usage: z.object({ pm: USAGE, builder: USAGE, tester: USAGE }),
  restrictedProfiles: texts,
  restores: z.array(z.object({ sha: text, branch: text, at: z.number() })),
  sameProviderTester: text.optional(),
  pmQuestion: units(1, TEAM_QUESTION_MAX).optional(),
  planNotes: z.array(PLAN_NOTE).optional(),
  approvedBy: z.object({ runId: text, sha: text, part: countFrom(1) }).optional(),
  lastError: z.object({ role, category: z.enum(ERROR_CATEGORIES) }).nullable(),
  updatedAt: z.number(),
};

/**
 * Keeps a bare stopReason, which is required but may be null; version 2 replaces it with the stop
 * object.
 */
export const P05_V1 = z.object({
  schemaVersion: z.literal(1),
  contractVersion: z.literal(1),
  ...COMMON,
  state: stateV1,
  checklist: checklistOf(contractV1).nullable(),
  rounds: z.array(ROUND_V1),
  pause: pauseOf(stateV1).nullable(),
  stopReason: z.enum(["two_fails", "tester_invalid"]).nullable(),
});

/**
 * Here stop is left out when there is none, not set to null, and the rules test it against
 * undefined. The required fields weight, counterFrom, leadNotes and rechecked are new, so the
 * upgrade has to supply them.
 */
export const P05_V2 = z.object({
  schemaVersion: z.literal(2),
  contractVersion: z.literal(2),
  ...COMMON,
  state: stateV2,
  checklist: checklistOf(contractV2).nullable(),
  rounds: z.array(ROUND_V2),
  pause: pauseOf(stateV2).nullable(),
  weight: z.enum(TEAM_WEIGHTS_VIEW),
  weightMoved: yes.optional(),
  stop: STOP.optional(),
  counterFrom: countFrom(1),
  leadNotes: z.array(z.object({ question: text, answer: text })),
  rechecked: texts,
});

/** A team run as it stands on disk. */
export type TeamState = Stored<typeof P05_V2>;
export type TeamRound = TeamState["rounds"][number];
/**
 * Taken from the schema itself, because the field in TeamState is optional and its type would
 * include undefined.
 */
export type TeamStop = Stored<typeof STOP>;
export type JudgedItem = Stored<typeof ITEM_V2>;
/**
 * The stored field may be null before planning is done; this type is for code that already has a
 * checklist.
 */
export type Checklist = NonNullable<TeamState["checklist"]>;
export type EvidenceBundle = NonNullable<TeamRound["evidence"]>;
export type TeamUsage = Stored<typeof USAGE>;
