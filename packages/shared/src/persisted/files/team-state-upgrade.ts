/*
 * Rewrites a version 1 team state as version 2, working on loose records instead of typed states.
 * The old stopReason and state name are turned into a stop with a cause and offered actions,
 * rounds and items get the fields that version 2 needs, and the rest is carried over. The values
 * are chosen to satisfy the rules between fields.
 */
import { isRecord } from "../../ipc/guard-kit.ts";
import { PROVIDERS } from "../../runs/run-events.ts";
import { eachRecord, upgradeStep, without } from "../upgrade-step.ts";
import type { JsonRecord } from "../../foreign-json.ts";
import type { TeamStop } from "./team-state.ts";

const UNVERIFIED: ReadonlySet<unknown> = new Set(["missing", "no_evidence"]);

/**
 * Only a failed item gets a kind: override "missing" gives "unverified", while "check_failed" or
 * null gives "wrong_work".
 */
const withKind = (item: JsonRecord): JsonRecord =>
  item["result"] === "fail"
    ? { ...item, kind: UNVERIFIED.has(item["override"]) ? "unverified" : "wrong_work" }
    : item;

const withLead = (round: JsonRecord): JsonRecord => ({
  ...round,
  leadInvalid: 0,
  items: eachRecord(round["items"], withKind),
});

/** The first version did not keep which model had worked; the builder's account still tells its tool. */
function modelOf(roles: unknown): TeamStop["model"] {
  const builder = isRecord(roles) ? roles["builder"] : undefined;
  const profileId = typeof builder === "string" ? builder : "";
  // "codex:default" yields "codex". An id such as "my-own" names no provider and falls back to
  // "claude", but is itself kept whole as profileId.
  const tool = profileId.split(":")[0];
  return { provider: PROVIDERS.find((provider) => provider === tool) ?? "claude", profileId };
}

/**
 * Falls back to an empty string, not null, because a passed run has no causeKey and the rules want
 * one of the two causes set.
 */
function lastSummary(rounds: unknown): string {
  const last: unknown = Array.isArray(rounds) ? rounds.at(-1) : null;
  return isRecord(last) && typeof last["summaryVi"] === "string" ? last["summaryVi"] : "";
}

function stopOf(state: JsonRecord): TeamStop | null {
  const open = {
    model: modelOf(state["roles"]),
    cause_vi: null,
    causeKey: null,
    recommend: null,
    offered: [],
    profile: null,
    question_vi: null,
    repairedSha: null,
    repaired: null,
    resumeTo: null,
    decided: null,
  };
  if (state["state"] === "passed")
    return { ...open, reason: "done", cause_vi: lastSummary(state["rounds"]) };
  // Other states get no stop, as the rules allow one only in "stopped" and "passed".
  if (state["state"] !== "needs_decision") return null;
  return state["stopReason"] === "tester_invalid"
    ? {
        ...open,
        reason: "outside_cause",
        causeKey: "stop.cause.checkerInvalid",
        recommend: "retry_later",
        offered: ["retry_later", "split_smaller", "accept_as_is"],
        resumeTo: "evidence_ready",
      }
    : {
        ...open,
        reason: "no_progress",
        causeKey: "stop.cause.noProgress",
        recommend: "split_smaller",
        offered: ["split_smaller", "accept_as_is"],
      };
}

/** Since version 2 a run says why it stopped, and what may be done about it. */
export const upgradeTeamState = upgradeStep({ schemaVersion: 1, contractVersion: 1 }, (before) => {
  // Computed from the untouched record, since stopReason and the old state name are gone from the
  // result.
  const stop = stopOf(before);
  return {
    ...without(before, "stopReason"),
    schemaVersion: 2,
    contractVersion: 2,
    state: before["state"] === "needs_decision" ? "stopped" : before["state"],
    rounds: eachRecord(before["rounds"], withLead),
    weight: "heavy",
    counterFrom: 1,
    leadNotes: [],
    rechecked: [],
    ...(stop && { stop }),
  };
});
