/*
 * Answers the team channels from the `teams` map that the world shares. A stored run is replaced
 * by a new object and not edited in place. Starting a run and sending a word on the plan also
 * queue a `team` event through `emitSoon`, while approving and weighing change the map without
 * one. Continue, decide, resume and stop answer with an empty object and leave the run as it is.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { TeamRunView } from "@app/shared/ipc/team";
import { FakeBridgeError } from "../fake-bridge-error.ts";
import type { World } from "../world.ts";

export function teamAnswers({ seed, teams, freshId, emitSoon }: World): Handlers<"team"> {
  function runOf(runId: string): TeamRunView {
    const run = teams.get(runId);
    // A plain Error, so `refusalOf` tells the page no more than `failed`.
    if (!run) throw new Error("team_run_unknown");
    return run;
  }

  // Passes over an unknown run in silence, where `runOf` throws.
  function change(runId: string, part: Partial<TeamRunView>): void {
    const run = teams.get(runId);
    if (run) teams.set(runId, { ...run, ...part });
  }

  /** A word on the plan sends the planner back to work, unless the plan is already agreed. */
  function replan(run: TeamRunView): TeamRunView {
    // Missing counters count as 0, so a run fresh from `team.start` goes to `rev` 1 and
    // `planNotesCount` 1.
    const counts = {
      state: "brief",
      phase: "planning",
      rev: (run.rev ?? 0) + 1,
      planNotesCount: (run.planNotesCount ?? 0) + 1,
    } as const;
    // An open question takes the message as its answer, whatever the run's state, and its key is
    // dropped from the stored run.
    if (run.question !== undefined && !run.stopped) {
      const { question: _question, ...rest } = run;
      return { ...rest, ...counts };
    }
    // The checklist and its hash belong to the plan being redone, so both go.
    if (run.state === "planned" && !run.stopped) {
      const { checklist: _checklist, checklistHash: _hash, ...rest } = run;
      return { ...rest, ...counts };
    }
    throw new FakeBridgeError("forbidden");
  }

  return {
    "team.start"({ projectId, roles }) {
      const run: TeamRunView = {
        runId: freshId("team"),
        projectId,
        state: "planned",
        round: 0,
        roles,
        screenshots: [],
        checklistHash: "fakehash",
        phase: "waiting_plan_approval",
      };
      teams.set(run.runId, run);
      emitSoon({ kind: "team", run });
      return { runId: run.runId };
    },
    "team.status": ({ runId }) => ({ run: runOf(runId) }),
    "team.current"({ projectId }) {
      // Setting a known key keeps its place in a Map, so this finds the run started last, even if
      // an older one changed since.
      const run = [...teams.values()].findLast((other) => other.projectId === projectId);
      return run ? { run } : {};
    },
    "team.continue": () => ({}),
    "team.decide": () => ({}),
    "team.resume": () => ({}),
    "team.stop": () => ({}),
    "team.approveChecklist"({ runId }) {
      change(runId, { state: "approved", phase: "working" });
      return {};
    },
    "team.setWeight"({ runId, weight }) {
      change(runId, { weight });
      return {};
    },
    "team.planMessage"({ runId, text }) {
      const before = runOf(runId);
      if (text.trim() === "") throw new FakeBridgeError("forbidden");
      const run = replan(before);
      teams.set(runId, run);
      emitSoon({ kind: "team", run });
      return {};
    },
    "team.savePoints": () => ({ points: seed.savePoints ?? [], repo: "own" }),
    "team.restore": ({ savePointId }) => ({ branch: `restore/${savePointId}` }),
  };
}
