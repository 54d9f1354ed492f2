/*
 * Plays a team run from brief to verdict on timers. A started run is planned after a pause and
 * then waits; approving its checklist sends it through building and checking to passed. Every
 * change goes through publish, which replaces the run in world.teams, raises rev, emits the event
 * and mirrors the phase onto the project's first task. Timed moves compare the stored run with the
 * one they were scheduled for, so the map alone decides whether they still happen.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { TeamRunView } from "@app/shared/ipc/team";
import { PHASES_HOLDING } from "@app/shared/team/team-phase";
import { changeTask, tasksOf } from "../answers/tasks.ts";
import { FakeBridgeError } from "../fake-bridge-error.ts";
import type { World } from "../world.ts";
import type { Pause } from "./pause.ts";

/** What a planner brings, and what the tester finds in the end. */
export const TEAM_PLAN = {
  title_vi: "Trang đặt bánh có đặt cọc",
  goal_vi: "Khách đặt bánh, trả cọc bằng mã QR và nhận tin xác nhận.",
  plan: [
    { step: 1, what_vi: "Thêm phần chọn ngày nhận bánh" },
    { step: 2, what_vi: "Tính tiền cọc theo giá trị đơn" },
    { step: 3, what_vi: "Hiện mã QR và nội dung chuyển khoản" },
  ],
  checklist: [
    { id: "A1", text_vi: "Đơn từ 500.000 ₫ hiện số tiền cọc bằng 30 %" },
    { id: "A2", text_vi: "Mã QR mở đúng số tiền trên điện thoại" },
    { id: "A3", text_vi: "Ngày đã kín lịch thì không chọn được" },
  ],
  out_of_scope_vi: ["Thanh toán bằng thẻ"],
};

/**
 * Derived from the plan's checklist, so the verdict's ids match the items that were approved.
 */
export const TEAM_VERDICT = {
  items: TEAM_PLAN.checklist.map(({ id, text_vi }) => ({
    id,
    result: "pass",
    evidence: [text_vi],
  })),
  summary_vi: "Ba mục đều đạt. Trang chạy tốt trên điện thoại và máy tính.",
};

export interface LiveTeam {
  /** Gives a project to the team; answers the run's id. */
  readonly begin: (projectId: string) => string;
  readonly answers: Partial<Handlers<"team">>;
}

/** A team that plans, waits for a yes, works, checks and is done, unless it is stopped. */
export function createLiveTeam(world: World, pause: Pause): LiveTeam {
  const { teams, emit, freshId } = world;

  function publish(before: TeamRunView, part: Partial<TeamRunView>): TeamRunView {
    // Builds a new object instead of changing the old one: after recognises a superseded run by
    // identity. A run without rev counts as 0, so its first publish gives 1.
    const run = { ...before, ...part, rev: (before.rev ?? 0) + 1 };
    teams.set(run.runId, run);
    emit({ kind: "team", run });
    // teamRunning is taken off the first task and put back only while the phase is a holding one,
    // so otherwise the key is absent rather than false.
    const { teamRunning: _teamRunning, ...main } = tasksOf(world, run.projectId)[0]!;
    const holds = PHASES_HOLDING.has(run.phase);
    world.tasks.set(run.projectId, [main, ...tasksOf(world, run.projectId).slice(1)]);
    changeTask(world, run.projectId, main.id, {
      teamPhase: run.phase,
      ...(holds && { teamRunning: true }),
    });
    return run;
  }

  /** The team's next move, unless the user was quicker. */
  function after(run: TeamRunView, ms: number, next: (run: TeamRunView) => void): void {
    void pause(ms).then(() => {
      // True only while nothing was published since. If the user stops a run 2 s into its 6 s of
      // planning, the map holds another object and the plan never arrives.
      if (teams.get(run.runId) === run) next(run);
    });
  }

  function plan(run: TeamRunView): void {
    // The hash comes from the rev at planning time. A new run has rev 1 and gets plan-1; its
    // planned state is rev 2, a message makes it 3, and the next plan is plan-3.
    after(run, 6_000, (planning) =>
      publish(planning, {
        state: "planned",
        phase: "waiting_plan_approval",
        checklist: TEAM_PLAN,
        checklistHash: `plan-${planning.rev}`,
        weight: planning.weight ?? "medium",
      }),
    );
  }

  function work(run: TeamRunView): void {
    // Each pass adds a round, so the first approval turns round 0 into 1. At pace 1 a pass takes
    // 16 s: 10 building, then 6 checking.
    const building = publish(run, {
      state: "building",
      phase: "working",
      round: run.round + 1,
      stopped: false,
      roleStates: { pm: "done", builder: "waiting", tester: "waiting" },
    });
    after(building, 10_000, (built) => {
      const checking = publish(built, {
        state: "judging",
        phase: "checking",
        roleStates: { pm: "done", builder: "done", tester: "waiting" },
      });
      after(checking, 6_000, (checked) =>
        publish(checked, {
          state: "passed",
          phase: "done",
          verdict: TEAM_VERDICT,
          roleStates: { pm: "done", builder: "done", tester: "done" },
        }),
      );
    });
  }

  function runOf(runId: string): TeamRunView {
    const run = teams.get(runId);
    if (!run) throw new FakeBridgeError("failed", "errors.unknown");
    return run;
  }

  function begin(projectId: string, roles?: TeamRunView["roles"]): string {
    // Roles go to the profiles in use, in map order: the first plans and builds, the second tests.
    // With one in use it does all three; with none, claude:default does.
    const [first = "claude:default", second = first] = [...world.profiles.values()]
      .filter((profile) => profile.inUse)
      .map((profile) => profile.id);
    const run: TeamRunView = {
      runId: freshId("team"),
      projectId,
      state: "brief",
      phase: "planning",
      round: 0,
      roles: roles ?? { pm: first, builder: first, tester: second },
      screenshots: [],
    };
    // The empty part still stores, emits and gives rev 1. plan must get the returned object,
    // because that is the one in the map.
    plan(publish(run, {}));
    return run.runId;
  }

  return {
    begin,
    answers: {
      "team.start": ({ projectId, roles }) => ({ runId: begin(projectId, roles) }),
      "team.approveChecklist"({ runId, checklistHash }) {
        const run = runOf(runId);
        // Refuses a yes to an outdated plan: after a message has led to plan-3, approving plan-1
        // fails.
        if (run.checklistHash !== checklistHash)
          throw new FakeBridgeError("failed", "team.error.shaMismatch");
        work(run);
        return {};
      },
      "team.planMessage"({ runId, text }) {
        // The old plan, its hash and an open question are left out here because publish merges and
        // could not remove them.
        const { checklist: _plan, checklistHash: _hash, question, ...run } = runOf(runId);
        // Blank text is refused. Other text is taken while a plan awaits its yes, or in any state
        // if a question is open.
        if (text.trim() === "" || (run.state !== "planned" && question === undefined))
          throw new FakeBridgeError("forbidden");
        const planNotesCount = (run.planNotesCount ?? 0) + 1;
        plan(publish(run, { state: "brief", phase: "planning", planNotesCount }));
        return {};
      },
      "team.setWeight"({ runId, weight }) {
        publish(runOf(runId), { weight });
        return {};
      },
      "team.stop"({ runId }) {
        // Unlike the other handlers, stopping an unknown run is answered quietly instead of
        // refused.
        const run = teams.get(runId);
        if (run)
          publish(run, { state: "stopped", phase: "stopped", stopped: true, resumable: true });
        return {};
      },
      "team.continue"({ runId }) {
        work(runOf(runId));
        return {};
      },
      "team.resume"({ runId }) {
        const { pause: _pause, resetAt: _resetAt, ...run } = runOf(runId);
        work(run);
        return {};
      },
      "team.decide"({ runId, action }) {
        // The stop is removed before either branch, so neither the ended run nor the next round
        // carries it.
        const { stop: _stop, ...run } = runOf(runId);
        if (action === "accept_as_is") publish(run, { state: "stopped", phase: "ended" });
        else work(run);
        return {};
      },
    },
  };
}
