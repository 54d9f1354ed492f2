/*
 * Describes tasks.json, the tasks of each project, in five versions of its format. Each version
 * has its own schema, and from the second on a step lifts a file by one version. Those steps work
 * on raw JSON, so they leave odd values as they are for the next schema to judge. Tasks are
 * checked one by one, so a damaged one can be set aside without losing its neighbours.
 */
import { z } from "zod";
import { isRecord } from "../../ipc/guard-kit.ts";
import { TASK_MERGE_STATES, TASK_PLACES } from "../../ipc/tasks.ts";
import { exactInt, identifier, schemaMarks, units } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";
import { eachRecord, upgradeStep, without } from "../upgrade-step.ts";
import type { JsonRecord } from "../../foreign-json.ts";

const time = units(1, 64);

/**
 * The files list holds at most 20 names; a merge record with 21 fails.
 */
const mergeRecord = z.object({
  state: z.enum(TASK_MERGE_STATES),
  tip: z.string().optional(),
  attempts: exactInt,
  files: z.array(z.string()).max(20).optional(),
});

/** A tool's session can only be taken up again in the folder in which it began. */
const sessionSlot = z.object({ id: z.string(), folder: z.string().optional() });
/**
 * Unlike a task's own session, a merge session must name its folder.
 */
const mergeSlot = z.object({ id: z.string(), folder: z.string() });

/**
 * These groups of fields are spread into several versions. Changing one changes how old files are
 * read too, so a new field belongs in a new version's own shape.
 */
const naming = {
  title: z.string(),
  titleSet: z.boolean(),
  createdAt: z.string(),
  updatedAt: z.string().optional(),
};
const slots = {
  sessions: z.record(z.string(), sessionSlot),
  mergeSessions: z.record(z.string(), mergeSlot).optional(),
};
const work = {
  lastProfileId: z.string().optional(),
  branch: z.string().optional(),
  folder: z.string().optional(),
  merge: mergeRecord,
  n: z.int().min(1).optional(),
};
const adopted = { adoptedAt: time.optional() };

const kind = z.enum(["main", "copy"]);
const sessionIds = z.record(z.string(), z.string());
/**
 * Here a session is a bare id string; the third version turns it into a slot with room for a
 * folder.
 */
const taskV1 = z.object({ id: identifier, kind, ...naming, sessions: sessionIds, ...work });
const taskV2 = z.object({ ...taskV1.shape, ...adopted });
const taskV3 = z.object({ id: identifier, kind, ...naming, ...slots, ...work, ...adopted });
/**
 * From here place takes over from kind. The never type refuses a task that still carries a kind,
 * so one that could not be converted fails instead of passing without a place.
 */
const taskV4 = z.object({
  id: identifier,
  kind: z.never().optional(),
  place: z.enum(TASK_PLACES).optional(),
  ...naming,
  ...slots,
  ...work,
  ...adopted,
  teamRunId: identifier.optional(),
});
const taskV5 = z.object({ ...taskV4.shape, closedAt: time.optional() });
export type TaskRecord = Stored<typeof taskV5>;

const fileOf = <V extends number, T extends z.ZodType>(version: V, task: T) =>
  z.object({
    version: z.literal(version),
    /** By project id. One damaged task must not hide all the others. */
    projects: z.record(z.string(), z.array(task).register(schemaMarks, { elements: "tolerant" })),
  });

const P03_V1 = fileOf(1, taskV1);
const P03_V2 = fileOf(2, taskV2);
const P03_V3 = fileOf(3, taskV3);
const P03_V4 = fileOf(4, taskV4);
const P03_V5 = fileOf(5, taskV5);
export type TasksFile = Stored<typeof P03_V5>;

/**
 * Builds the step from version to - 1 up to to. Without a change function only the number moves,
 * which is enough for versions 2 and 5: they add just the optional adoptedAt and closedAt.
 */
function upgradeTasks(to: number, change?: (task: JsonRecord) => JsonRecord) {
  return upgradeStep({ version: to - 1 }, (file) => {
    // If projects is not an object there is nothing to walk, so it is passed on untouched and the
    // next schema decides.
    if (!change || !isRecord(file["projects"])) return { ...file, version: to };
    const projects = Object.entries(file["projects"]).map(([projectId, tasks]) => [
      projectId,
      eachRecord(tasks, change),
    ]);
    return { ...file, version: to, projects: Object.fromEntries(projects) };
  });
}

/**
 * Turns each session id into a slot: { p1: "s-9" } becomes { p1: { id: "s-9" } }, with no folder
 * because the old form never held one.
 */
function withSessionSlots(before: JsonRecord): JsonRecord {
  // The older shapes do not know mergeSessions, so a stray key of that name is dropped before
  // version 3 would read it as real data. The next step does the same with teamRunId.
  const task = without(before, "mergeSessions");
  if (!isRecord(task["sessions"])) return task;
  const sessions = Object.entries(task["sessions"]).map(([profileId, session]) => [
    profileId,
    typeof session === "string" ? { id: session } : session,
  ]);
  return { ...task, sessions: Object.fromEntries(sessions) };
}

/**
 * The old "main" is now called "folder". A Map takes a kind of any type and, unlike a plain
 * object, finds no inherited names.
 */
const PLACES = new Map<unknown, string>([
  ["main", "folder"],
  ["copy", "copy"],
]);

function withPlace(before: JsonRecord): JsonRecord {
  const task = without(before, "teamRunId");
  const place = PLACES.get(task["kind"]);
  // A kind that is not in the map stays on the task, so the version 4 schema refuses that task
  // rather than losing the odd value silently.
  return place === undefined ? task : { ...without(task, "kind"), place };
}

/**
 * The number given to upgradeTasks must equal the v of its entry, since the step writes it into
 * the file and expects the version just below. A new version goes at the end with its own step.
 */
export const TASKS = {
  id: "P3",
  file: "tasks.json",
  root: "appData",
  path: "tasks.json",
  kind: "user",
  shape: "json",
  versions: [
    { v: 1, field: "version", schema: P03_V1 },
    { v: 2, field: "version", schema: P03_V2, up: upgradeTasks(2) },
    { v: 3, field: "version", schema: P03_V3, up: upgradeTasks(3, withSessionSlots) },
    { v: 4, field: "version", schema: P03_V4, up: upgradeTasks(4, withPlace) },
    { v: 5, field: "version", schema: P03_V5, up: upgradeTasks(5) },
  ],
  writer: "src/main/services/tasks",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
