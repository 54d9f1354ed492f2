/*
 * Tests the team state's rules between fields, the key of an archived run and the upgrade from
 * version 1. The cases start from the two examples of the current version and change as little as
 * possible, so that the expected path can come only from that change. Upgrade cases go the other
 * way first: the passed example is taken back to version 1, then migrated and parsed again. A last
 * test covers the step of another row, P25.
 */
import { describe, expect, test } from "vitest";
import { migrateToCurrent, parseRow } from "../registry.ts";
import { TEAM_STATE } from "./team-state-rows.ts";
import { P05_V1 } from "./team-state.ts";
import type { TeamRound, TeamState, TeamStop } from "./team-state.ts";

/**
 * Index 1 is version 2, the one that carries examples: first the run in planning, then the passed
 * one.
 */
const [begun, passed] = TEAM_STATE.versions[1].examples;
/**
 * The current run lies at a fixed path, so there is no key to compare with its content.
 */
const nowhere = { key: null };
const [round] = passed.rounds as readonly [TeamRound];
const stop = passed.stop!;

/**
 * Replaces whole top-level fields and does not merge, so a changed stop or rounds has to be given
 * complete.
 */
const rest = (state: TeamState, changes: Partial<TeamState>): TeamState => ({
  ...state,
  ...changes,
});
/**
 * Changes the single item of the single round and leaves its evidence in place, so that only the
 * item can be at fault.
 */
const withItem = (change: object): Partial<TeamState> => ({
  rounds: [{ ...round, items: [{ ...round.items![0]!, ...change }] }],
});
/**
 * Keeps the passed run's cause and its empty offers, which are valid for a stopped run too. The
 * reason has to change with the state, because "done" belongs to "passed" alone.
 */
const stopped = (changes: Partial<TeamStop>): Partial<TeamState> => ({
  state: "stopped",
  stop: { ...stop, reason: "no_progress", ...changes },
});
const pause = {
  reason: "quota",
  resumeTo: "brief",
  role: "pm",
  profileId: "claude:default",
  provider: "claude",
} as const;

describe("a team's state agrees with itself", () => {
  // Name, starting state, changes, and the dotted path that should be reported; null means the
  // state is accepted. The last case is caught by the schema, since no rule between fields looks
  // at counterFrom.
  const cases: readonly (readonly [string, TeamState, Partial<TeamState>, string | null])[] = [
    ["a save point is missing", passed, { savepoints: [] }, "savepoints"],
    [
      "a save point of another round",
      passed,
      { savepoints: [{ round: 2, before: null, after: null }] },
      "savepoints.0.round",
    ],
    ["a round is missing", passed, { rounds: [] }, "rounds"],
    ["a failure without a kind", passed, withItem({ result: "fail" }), "rounds.0.items.0.kind"],
    ["a pass with a kind", passed, withItem({ kind: "wrong_work" }), "rounds.0.items.0.kind"],
    ["two causes", passed, { stop: { ...stop, causeKey: "k" } }, "stop.causeKey"],
    ["an offer without advice", passed, stopped({ offered: ["retry_later"] }), "stop.offered"],
    ["a stop in a run that goes on", passed, { state: "building" }, "stop"],
    ["done, but stopped", passed, stopped({ reason: "done" }), "stop.reason"],
    ["paused without a pause", begun, { state: "paused_quota" }, "pause"],
    [
      "a pause that resumes to a pause",
      begun,
      { state: "paused_quota", pause: { ...pause, resumeTo: "paused_account" } },
      "pause.resumeTo",
    ],
    ["paused while planning", begun, { state: "paused_quota", pause }, null],
    ["a question after planning", passed, { pmQuestion: "?" }, "pmQuestion"],
    ["judged without a checklist", passed, { checklist: null }, "checklist"],
    [
      "judged without evidence",
      passed,
      { rounds: [{ ...round, evidence: null }] },
      "rounds.0.evidence",
    ],
    [
      "stopped while planning",
      passed,
      { ...stopped({ resumeTo: "brief" }), checklist: null },
      null,
    ],
    [
      "stopped before the first round",
      passed,
      { ...stopped({ resumeTo: "evidence_ready" }), round: 0, savepoints: [], rounds: [] },
      "round",
    ],
    ["counted from 0", begun, { counterFrom: 0 }, "counterFrom"],
  ];
  test.each(cases)("%s", (_, state, changes, path) => {
    // Goes through parseRow rather than the rules alone, which also proves that the row has them
    // wired in.
    const result = parseRow("P5", rest(state, changes), nowhere);
    expect(result).toMatchObject(path === null ? { ok: true } : { ok: false, path });
  });

  // The key from the file name has to equal runId, which is "run-7" in the example; any other key
  // is refused at runId.
  test("an archived run lies under its own name", () => {
    expect(parseRow("P6", passed, { key: "run-7" })).toMatchObject({ ok: true });
    expect(parseRow("P6", passed, { key: "run-8" })).toEqual({ ok: false, path: "runId" });
  });
});

describe("a team state of version 1", () => {
  /** The run that passed, as the first version wrote it. */
  function first(changes: object, override: string | null = null) {
    // Removes what version 2 added at the top level; leadInvalid is taken out of the round below.
    const {
      weight: _1,
      counterFrom: _2,
      leadNotes: _3,
      rechecked: _4,
      stop: _5,
      ...common
    } = passed;
    const { leadInvalid: _6, ...oldRound } = round;
    // An override turns the item into a failure, so "missing" gives a failed item without a kind,
    // as version 1 stored it.
    const items = [{ ...round.items![0], result: override ? "fail" : "pass", override }];
    const evidence = { ...round.evidence, contract_version: 1 };
    const state = {
      ...common,
      schemaVersion: 1,
      contractVersion: 1,
      checklist: { ...passed.checklist, contract_version: 1 },
      rounds: [{ ...oldRound, evidence, items }],
      stopReason: null,
      ...changes,
    };
    // Makes sure the built state really fits version 1; otherwise the upgrade would be tested on
    // input that never existed.
    expect(P05_V1.safeParse(state).success).toBe(true);
    return state;
  }
  const upgraded = (state: unknown) => {
    const { value } = migrateToCurrent("P5", state, nowhere);
    const result = parseRow("P5", value, nowhere);
    if (!result.ok) throw new Error(result.path);
    // Parsing must give back what the migration made. A field that the schema drops or changes
    // would show up here.
    expect(result.value).toEqual(value);
    return result.value;
  };

  test("passed: its last summary is the cause", () => {
    const state = upgraded(first({}));
    // The model matches as well: the builder "codex:default" gives the provider "codex" and the
    // same profileId as in the example.
    expect(state.stop).toEqual({ ...stop, cause_vi: round.summaryVi });
    expect(state).toMatchObject({ weight: "heavy", counterFrom: 1, leadNotes: [], rechecked: [] });
  });

  test("needs a decision: no progress, or an invalid checker", () => {
    // An account id without a provider in it, to reach the fallback to "claude".
    const roles = { ...passed.roles, builder: "my-own" };
    const noProgress = upgraded(
      first({ state: "needs_decision", stopReason: "two_fails", roles }, "missing"),
    );
    expect(noProgress.state).toBe("stopped");
    expect(noProgress.rounds[0]!.items![0]!.kind).toBe("unverified");
    expect(noProgress.stop).toMatchObject({
      reason: "no_progress",
      model: { provider: "claude", profileId: "my-own" },
      causeKey: "stop.cause.noProgress",
      offered: ["split_smaller", "accept_as_is"],
      resumeTo: null,
    });

    // Shows the other branch of both choices: "check_failed" becomes "wrong_work", and the run can
    // resume at "evidence_ready".
    const invalid = upgraded(
      first({ state: "needs_decision", stopReason: "tester_invalid" }, "check_failed"),
    );
    expect(invalid.rounds[0]!.items![0]!.kind).toBe("wrong_work");
    expect(invalid.stop).toMatchObject({
      reason: "outside_cause",
      model: { provider: "codex" },
      recommend: "retry_later",
      resumeTo: "evidence_ready",
    });
  });

  test("what cannot go on is refused at the step", () => {
    // Version 1 accepts a null checklist here. After the upgrade the stop resumes at
    // "evidence_ready", where the rules need a checklist, so the step fails.
    const lost = first({ state: "needs_decision", stopReason: "tester_invalid", checklist: null });
    // The wrong contractVersion is added after first() has returned, because its own check against
    // version 1 would already fail on it.
    const foreign = { ...first({}), contractVersion: 7 };
    expect(() => upgraded(lost)).toThrow("migrate/migrate (step to v2) at checklist");
    expect(() => upgraded(foreign)).toThrow("migrate/migrate (step to v2) at schemaVersion");
  });
});

// A deadline without a date cannot be carried over and stops the migration, while a bare version 1
// file comes out with nothing changed but its number.
test("a compass of version 1 keeps all it had", () => {
  const compass = { v: 1, countdown: { kind: "deadline" } };
  expect(() => migrateToCurrent("P25", compass, nowhere)).toThrow("at countdown.date");
  expect(migrateToCurrent("P25", { v: 1 }, nowhere).value).toEqual({ v: 2 });
});
