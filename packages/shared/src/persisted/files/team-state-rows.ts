/*
 * Describes the two places where a team run lies on disk: the current run at a fixed path, and
 * put-away runs in files named by run id. Both rows are built from the same pair of versions and
 * the same shared fields, so a change to one of those reaches both. Version 1 brings only its
 * schema, while version 2 adds the upgrade, the rules between fields and two example states. The
 * tests derive their cases from these examples, so they have to stay valid under the rules.
 */
import type { PersistedRow } from "../row.ts";
import { teamStateRules } from "./team-state-rules.ts";
import { upgradeTeamState } from "./team-state-upgrade.ts";
import { P05_V1, P05_V2 } from "./team-state.ts";
import type { TeamState } from "./team-state.ts";

const unused = { inTok: 0, outTok: 0, cacheTok: 0 };

/**
 * A run still in planning. Round 0 goes with empty savepoints and rounds, and a null checklist and
 * an open pmQuestion are allowed together only because the run stands at "brief".
 */
const begun: TeamState = {
  schemaVersion: 2,
  contractVersion: 2,
  runId: "run-7",
  round: 0,
  brief: "Trang đặt bàn cho quán cà phê",
  roles: { pm: "claude:default", builder: "codex:default", tester: "antigravity:subscription" },
  checklistSha: null,
  approvedSha: null,
  savepoints: [],
  claims: [],
  usage: { pm: unused, builder: unused, tester: unused },
  restrictedProfiles: [],
  restores: [],
  pmQuestion: "Quán có bao nhiêu bàn?",
  lastError: null,
  updatedAt: 1_772_438_400_000,
  state: "brief",
  checklist: null,
  rounds: [],
  pause: null,
  weight: "medium",
  counterFrom: 1,
  leadNotes: [],
  rechecked: [],
};

/**
 * Takes the question out, because the rules refuse a pmQuestion in a run that is past "brief".
 */
const { pmQuestion: _answered, ...planned } = begun;

/**
 * A run with one judged round that keeps the rules: round 1 has one savepoint and one round entry,
 * both numbered 1, and the evidence and checklist are there. The stop has the reason "done", a
 * cause_vi with a null causeKey, and no offers since nothing is recommended.
 */
const passed: TeamState = {
  ...planned,
  round: 1,
  checklistSha: "4f1c",
  approvedSha: "4f1c",
  savepoints: [{ round: 1, before: "9b2e", after: "c07d" }],
  claims: [{ round: 1, text: "Đã làm xong mẫu đặt bàn." }],
  state: "passed",
  checklist: {
    contract_version: 2,
    title_vi: "Trang đặt bàn",
    checklist: [
      {
        id: "c1",
        text_vi: "Trang có ô chọn giờ",
        check: { kind: "file_contains", path: "index.html", text: 'type="time"' },
      },
    ],
  },
  rounds: [
    {
      round: 1,
      invalidVerdicts: 0,
      testerOutput: { kind: "antigravity", sameFamily: false, text: "Đạt" },
      testerKind: "antigravity",
      sameFamily: false,
      overall: "pass",
      summaryVi: "Khách đặt được bàn.",
      evidence: {
        contract_version: 2,
        round: 1,
        changed_files: ["index.html"],
        diff_stat: "1 file changed",
        diff: '+<input type="time">',
        evidence: [
          {
            id: "e1",
            item: "c1",
            kind: "file_contains",
            ok: true,
            path: "index.html",
            found: true,
            line: 12,
          },
        ],
      },
      items: [
        {
          id: "c1",
          result: "pass",
          evidence: ["e1"],
          invalid_refs: [],
          reason_vi: "Có ô chọn giờ.",
          override: null,
        },
      ],
      leadInvalid: 0,
    },
  ],
  stop: {
    reason: "done",
    model: { provider: "codex", profileId: "codex:default" },
    cause_vi: "Khách đặt được bàn.",
    causeKey: null,
    recommend: null,
    offered: [],
    profile: null,
    question_vi: null,
    repairedSha: null,
    repaired: null,
    resumeTo: null,
    decided: null,
  },
};

const firstVersion = { v: 1, field: "schemaVersion", schema: P05_V1 } as const;
/**
 * The schema checks fields one by one, and refine then compares them with each other. The archive
 * row spreads this object again and adds keyField, which ties the run id in the file name to
 * runId.
 */
const secondVersion = {
  v: 2,
  field: "schemaVersion",
  schema: P05_V2,
  up: upgradeTeamState,
  refine: teamStateRules,
  examples: [begun, passed],
} as const;

const teamFile = {
  root: "project",
  kind: "user",
  shape: "json",
  writer: "src/main/services/team",
  visible: "banner",
  since: "v0.4.2",
} as const;

/** The project's current team run. */
export const TEAM_STATE = {
  ...teamFile,
  id: "P5",
  file: "state.json",
  path: ".team/state.json",
  versions: [firstVersion, secondVersion],
} as const satisfies PersistedRow;

/** A team run that was put away. */
export const TEAM_RUN_ARCHIVE = {
  ...teamFile,
  id: "P6",
  file: "<runId>.state.json",
  path: ".team/runs/*.state.json",
  versions: [
    { ...firstVersion, keyField: "runId" },
    { ...secondVersion, keyField: "runId" },
  ],
} as const satisfies PersistedRow;
