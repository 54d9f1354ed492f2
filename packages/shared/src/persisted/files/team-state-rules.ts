/*
 * Looks for contradictions between the fields of a team state, which a schema of single fields
 * cannot express. The result is the path to the first one found, or null if the state agrees with
 * itself. The groups run in a fixed order, because progressRules looks up the current round by
 * number and relies on countRules having matched that number to the lists.
 */
import type { PathSegments } from "../row.ts";
import type { TeamRound, TeamState, TeamStop } from "./team-state.ts";

type StateName = TeamState["state"];

const PAUSED: ReadonlySet<StateName> = new Set(["paused_quota", "paused_account"]);
const IN_ROUND: ReadonlySet<StateName> = new Set(["building", "built", "evidence_ready"]);
/** States whose current round has its evidence bundle. */
const HAS_BUNDLE: ReadonlySet<StateName> = new Set([
  "evidence_ready",
  "judging",
  "passed",
  "failed",
]);

/** The first place at which a team's state contradicts itself. */
export function teamStateRules(state: TeamState): PathSegments | null {
  // Each group returns null when it finds nothing, so ?? moves on to the next and stops at the
  // first path.
  return (
    countRules(state) ??
    (state.stop ? stopRules(state.stop) : null) ??
    haltRules(state) ??
    progressRules(state)
  );
}

function countRules({ round, savepoints, rounds }: TeamState): PathSegments | null {
  if (savepoints.length !== round) return ["savepoints"];
  // Entries are numbered from 1 without gaps: savepoints of rounds 1 and 3 in a state at round 2
  // give ["savepoints", 1, "round"].
  const misplaced = savepoints.findIndex((savepoint, position) => savepoint.round !== position + 1);
  if (misplaced >= 0) return ["savepoints", misplaced, "round"];
  if (rounds.length !== round) return ["rounds"];
  for (const [position, one] of rounds.entries()) {
    const broken = roundRules(one, position);
    if (broken) return ["rounds", position, ...broken];
  }
  return null;
}

function roundRules(round: TeamRound, position: number): PathSegments | null {
  if (round.round !== position + 1) return ["round"];
  if (round.selfFixClaim !== undefined && !round.selfFix) return ["selfFixClaim"];
  const items = round.items ?? [];
  // An item has a kind exactly when it failed; a failure without one and a pass with one are both
  // refused.
  const wrong = items.findIndex((item) => (item.kind !== undefined) !== (item.result === "fail"));
  return wrong >= 0 ? ["items", wrong, "kind"] : null;
}

function stopRules({ cause_vi, causeKey, recommend, offered }: TeamStop): PathSegments | null {
  // Exactly one of the two causes is set, so both null is as wrong as both filled.
  if ((cause_vi === null) === (causeKey === null)) return ["stop", "causeKey"];
  // Without a recommendation nothing may be offered; with one, it has to be among the offers.
  const fits = recommend === null ? offered.length === 0 : offered.includes(recommend);
  return fits ? null : ["stop", "offered"];
}

function haltRules({ state, pause, stop }: TeamState): PathSegments | null {
  // A pause has to resume to a working state, or the run would go from one pause into another.
  if (pause && PAUSED.has(pause.resumeTo)) return ["pause", "resumeTo"];
  if (PAUSED.has(state) !== (pause !== null)) return ["pause"];
  if ((state === "stopped" || state === "passed") !== (stop !== undefined)) return ["stop"];
  if (stop && (state === "passed") !== (stop.reason === "done")) return ["stop", "reason"];
  return null;
}

function progressRules(team: TeamState): PathSegments | null {
  const { state, pause, stop, round, rounds, checklist, pmQuestion } = team;
  /** Where the run goes on, so that a halt cannot hide what is missing for it. */
  const at = pause?.resumeTo ?? (state === "stopped" ? stop?.resumeTo : null) ?? state;
  if (at !== "brief" && checklist === null) return ["checklist"];
  if (at !== "brief" && pmQuestion !== undefined) return ["pmQuestion"];
  if ((IN_ROUND.has(at) || HAS_BUNDLE.has(at)) && round === 0) return ["round"];
  // Round 0 was already refused above, so the index is never below 0 here.
  if (HAS_BUNDLE.has(at) && !rounds[round - 1]?.evidence) return ["rounds", round - 1, "evidence"];
  return null;
}
