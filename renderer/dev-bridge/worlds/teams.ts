/*
 * Builds a world in which every team scene has a project of its own. A table maps each title to
 * the part of a team run that makes the scene, and its entries become one numbered list. Projects,
 * tasks and team runs are all derived from that list, which is what keeps their ids in step.
 */
import type { ProjectView } from "@app/shared/ipc/projects";
import type { TeamRunView } from "@app/shared/ipc/team";
import { PHASES_HOLDING } from "@app/shared/team/team-phase";
import { TEAM_PLAN, TEAM_VERDICT } from "../live/live-team.ts";
import type { FakeBridgeSeed } from "../seed.ts";
import { inHours } from "./ago.ts";
import { furnished } from "./furnished.ts";
import { project, task } from "./work.ts";

/**
 * State and phase are required, as nothing fills them in later. The other fields are laid over the
 * defaults given in teams.
 */
type Scene = Pick<TeamRunView, "state" | "phase"> & Partial<TeamRunView>;

/**
 * The count has to agree with the names: three files, three names.
 */
const CHANGED = { changedFiles: { count: 3, names: ["dat-banh.html", "coc.js", "lich.js"] } };
/**
 * Both paused scenes share this. Without as const, role and provider would widen to plain strings
 * and no longer fit narrower types.
 */
const PAUSE = {
  role: "builder",
  provider: "claude",
  profileId: "claude:default",
  profileLabel: "Tài khoản chính",
  notLoggedIn: ["antigravity"],
} as const;
const OTHERS = { otherProfiles: ["codex:default"], sameProviderProfiles: ["claude:spare"] };

/** One project for each thing that a team can have come to. */
const SCENES: Readonly<Record<string, Scene>> = {
  "Đang lên kế hoạch": { state: "brief", phase: "planning" },
  "Nhóm AI có câu hỏi": {
    state: "brief",
    phase: "waiting_answer",
    question: "Khách trả cọc bao nhiêu phần trăm thì giữ được ngày?",
  },
  "Chờ duyệt kế hoạch": {
    state: "planned",
    phase: "waiting_plan_approval",
    checklist: TEAM_PLAN,
    checklistHash: "plan-1",
    weight: "medium",
  },
  "Đang làm phần 1 trên 2": {
    state: "building",
    phase: "working",
    round: 1,
    checklist: TEAM_PLAN,
    job: { index: 1, total: 2, titles: ["Chọn ngày nhận bánh", "Đặt cọc bằng mã QR"] },
  },
  "Hết hạn mức": {
    state: "paused_quota",
    phase: "paused_quota",
    round: 1,
    checklist: TEAM_PLAN,
    resetAt: inHours(2.4),
    pause: PAUSE,
    ...OTHERS,
    ...CHANGED,
  },
  "Tài khoản bị hạn chế": {
    state: "paused_account",
    phase: "paused_account",
    round: 1,
    checklist: TEAM_PLAN,
    pause: PAUSE,
    ...OTHERS,
    ...CHANGED,
  },
  "Cần bạn quyết định": {
    state: "stopped",
    phase: "waiting_decision",
    round: 3,
    checklist: TEAM_PLAN,
    verdict: {
      items: [
        ...TEAM_VERDICT.items.slice(0, 2),
        {
          id: "A3",
          result: "fail",
          kind: "wrong_work",
          evidence: ["24/12 đã kín nhưng vẫn chọn được"],
          reason_vi: "Ngày kín lịch vẫn bấm được trên điện thoại.",
        },
      ],
      summary_vi: "Hai mục đạt, một mục chưa.",
    },
    stop: {
      reason: "no_progress",
      model: { provider: "claude", name: "Sonnet 5.5" },
      recommend: "continue_stronger_model",
      offered: ["continue_stronger_model", "split_smaller", "accept_as_is"],
      notVerified: [],
      cause: "Phần chọn ngày đã sửa ba lần mà vẫn chưa đạt.",
      strongerModel: { provider: "claude", name: "Opus 5.5", profileLabel: "Tài khoản chính" },
    },
    ...CHANGED,
  },
  "Bị ngắt giữa chừng": {
    state: "building",
    phase: "interrupted",
    round: 1,
    checklist: TEAM_PLAN,
    ...CHANGED,
  },
  "Đã xong": {
    state: "passed",
    phase: "done",
    round: 2,
    checklist: TEAM_PLAN,
    verdict: TEAM_VERDICT,
    selfFix: true,
  },
};

/**
 * Ids come from the position in the table: the first scene is nhom-0, the ninth nhom-8. A scene
 * put in the middle renumbers those after it.
 */
const scenes = Object.entries(SCENES).map(([title, scene], n) => ({
  id: `nhom-${n}`,
  title,
  scene,
}));

/**
 * The index also serves as age, so nhom-4 is a project made 4 days ago whose task changed 4 hours
 * ago. The teamRunning key is there only for a phase in PHASES_HOLDING. In the team runs the scene
 * is spread last, so its own round beats the default: the stopped one shows 3, the planning one
 * stays at 0.
 */
export const teams = (): FakeBridgeSeed => ({
  ...furnished(),
  projects: scenes.map(({ id, title }, n): ProjectView => project(id, title, id, n)),
  tasks: Object.fromEntries(
    scenes.map(({ id, title, scene: { phase } }, n) => [
      id,
      [
        {
          ...task("main", title, n),
          teamPhase: phase,
          ...(PHASES_HOLDING.has(phase) && { teamRunning: true as const }),
        },
      ],
    ]),
  ),
  teams: scenes.map(({ id, scene }) => ({
    runId: `chay-${id}`,
    projectId: id,
    round: 0,
    roles: { pm: "claude:default", builder: "claude:default", tester: "codex:default" },
    screenshots: [],
    rev: 1,
    ...scene,
  })),
});
