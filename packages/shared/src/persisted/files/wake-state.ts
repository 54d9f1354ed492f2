/*
 * Describes the stored wake state: a switch and a member list for each of two providers, one entry
 * per profile id, and an optional pending time. The schema checks the shape, and a small rule then
 * checks the one time that has to be a real instant. The empty value and the example are built
 * from the same base.
 */
import { z } from "zod";
import { isInstant, yes } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PathSegments, PersistedRow } from "../row.ts";

const profileId = z.string();

/**
 * The time is a 24-hour clock time with two digits on each side: "05:00" and "23:59" fit, "5:00"
 * and "24:00" do not.
 */
const wakeEntry = z.object({
  provider: z.enum(["claude", "codex"]),
  time: z.string().regex(/^(?:[01]\d|2[0-3]):[0-5]\d$/),
  kind: z.enum(["routine", "task"]),
  ref: z.string().optional(),
  folder: z.string().optional(),
  exePath: z.string().optional(),
  state: z.enum(["ok", "failed", "pending"]),
  errorKey: z
    .enum([
      "cli_missing",
      "not_logged_in",
      "routine_not_allowed",
      "routine_needs_approval",
      "routine_failed",
      "task_failed",
      "ping_failed",
    ])
    .optional(),
  at: z.string(),
  disabled: yes.optional(),
});
export type WakeEntry = Stored<typeof wakeEntry>;

/**
 * Entries and members are separate lists of profile ids, and nothing here demands that they name
 * the same ones.
 */
const P23_V1 = z.object({
  version: z.literal(1),
  enabled: z.object({ claude: z.boolean(), codex: z.boolean() }),
  entries: z.record(profileId, wakeEntry),
  members: z.object({ claude: z.array(profileId), codex: z.array(profileId) }),
  pending: z.object({ dueAt: z.string() }).optional(),
});
export type WakeStateFile = Stored<typeof P23_V1>;

/**
 * The schema takes any string as dueAt, so this refuses one that isInstant does not accept. A
 * state with nothing pending passes.
 */
const pendingTime = ({ pending }: WakeStateFile): PathSegments | null =>
  !pending || isInstant(pending.dueAt) ? null : ["pending", "dueAt"];

/**
 * Both providers are switched on, but with no entries and no members.
 */
const none = {
  version: 1,
  enabled: { claude: true, codex: true },
  entries: {},
  members: { claude: [], codex: [] },
} as const;

export const WAKE_STATE = {
  id: "P23",
  file: "state.json",
  root: "appData",
  path: "wake/state.json",
  kind: "rebuildable",
  shape: "json",
  versions: [
    {
      v: 1,
      field: "version",
      schema: P23_V1,
      refine: pendingTime,
      examples: [
        {
          ...none,
          entries: {
            "codex:default": {
              provider: "codex",
              time: "05:00",
              kind: "task",
              folder: "C:\\Users\\An\\Work",
              state: "failed",
              errorKey: "not_logged_in",
              at: "2026-03-02T22:00:00.000Z",
            },
          },
          members: { claude: [], codex: ["codex:default"] },
          pending: { dueAt: "2026-03-03T22:00:00.000Z" },
        },
      ],
    },
  ],
  empty: none,
  writer: "src/main/services/accounts",
  visible: "banner",
  since: "v0.7.0",
} as const satisfies PersistedRow;
