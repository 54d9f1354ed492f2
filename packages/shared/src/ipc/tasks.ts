/*
 * Holds the run-time guards for the `tasks.*` calls and the types drawn from them, so that a check
 * and its type change together. A call's name is the key of its request guard in
 * `tasksRequestValidators` and of its answer guard in `tasksResponses`, and the two tables name
 * the same calls. Small guards for ids, titles and files are built first and shared by the larger
 * ones.
 */
import { TEAM_PHASES } from "../team/team-phase.ts";
import { isChatRecord } from "./chat-records.ts";
import { empty, filePath, id, time } from "./fields.ts";
import {
  arrayOf,
  bool,
  codePoints,
  literal,
  matching,
  num,
  object,
  oneOf,
  str,
  whole,
} from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";

/** In UTF-16 units, also for the titles that the app makes up. */
export const TASK_TITLE_MAX = 80;
/**
 * The floor of one unit holds for a title that a request sets; `shownTitle` has the same ceiling
 * but lets an untitled task through.
 */
export const taskTitle = str(1, TASK_TITLE_MAX);

/** Names of tasks, chat files and copy folders. */
export const SAFE_ID = /^[A-Za-z0-9_-]{1,64}$/;
/**
 * No dot, slash or backslash matches, so an id cannot spell a path or a parent folder when it
 * names a file.
 */
export const isSafeId = matching(SAFE_ID);
export const taskId = isSafeId;

/** Where a task works: in the project folder or in a copy of its own. */
export const TASK_PLACES = ["folder", "copy"] as const;
/**
 * Where a task's merge stands, as its view tells it; what a single `tasks.merge` call came to is
 * in `TASK_MERGE_OUTCOMES`.
 */
export const TASK_MERGE_STATES = [
  "idle",
  "waiting",
  "merging",
  "resolving",
  "needsUser",
  "failed",
] as const;
export const TASK_PREP_STATES = ["preparing", "failed"] as const;
export const TASK_CREATE_SOURCES = ["addRow", "shortcut", "smoke"] as const;
export const TASK_CANNOT_ADD_REASONS = ["oneOnly", "noGit", "tooMany", "loose"] as const;
export const TASK_KEPT_REASONS = ["kept", "projectMissing", "unsafe"] as const;
export const TASK_MERGE_OUTCOMES = ["merged", "alreadyMerged", "conflict"] as const;

/**
 * In requests a project is named by id alone, never by a folder path.
 */
const project = object({ projectId: id });
const task = object({ projectId: id, taskId });

/**
 * `discard` is either `true` or left out: a request with `discard: false` is refused. An
 * `archiveId` is held to the same pattern as a task's id.
 */
export const tasksRequestValidators = {
  "tasks.list": project,
  "tasks.summary": empty,
  "tasks.create": object({ projectId: id, source: oneOf(TASK_CREATE_SOURCES) }),
  "tasks.rename": object({ projectId: id, taskId, title: taskTitle }),
  "tasks.close": object({ projectId: id, taskId }, { discard: literal(true) }),
  "tasks.merge": task,
  "tasks.history": task,
  "tasks.archived": project,
  "tasks.archiveRead": object({ projectId: id, archiveId: taskId }),
  "tasks.adopt": object({ projectId: id, targetProjectId: id }),
};

/**
 * One limit for the view of a task and for the answer to a merge, so a list that fits one fits the
 * other.
 */
const files = arrayOf(filePath, 20);
/** Empty until the user or the first message gives one. */
const shownTitle = str(0, TASK_TITLE_MAX);

/**
 * The second group holds what may be missing. `teamRunning` is said by its presence, so `false` is
 * refused, while `running` must come each time.
 */
export const isTaskView = object(
  {
    id: taskId,
    title: shownTitle,
    titleSet: bool,
    createdAt: time,
    updatedAt: time,
    running: bool,
    merge: oneOf(TASK_MERGE_STATES),
  },
  {
    place: oneOf(TASK_PLACES),
    files,
    teamRunning: literal(true),
    teamPhase: oneOf(TEAM_PHASES),
    n: whole(1),
    prep: oneOf(TASK_PREP_STATES),
    adoptedAt: codePoints(64),
  },
);
export type TaskView = Guarded<typeof isTaskView>;

/** A closed task whose chat is kept. */
export const isArchivedTask = object({
  archiveId: taskId,
  title: shownTitle,
  createdAt: time,
  closedAt: time,
});
export type ArchivedTask = Guarded<typeof isArchivedTask>;

const projectSummary = object(
  { projectId: id, running: num, needsUser: bool, team: bool, merging: num, busy: num },
  { teamPhase: oneOf(TEAM_PHASES) },
);
export type ProjectSummary = Guarded<typeof projectSummary>;

/** The projects in which something is going on. */
export const isTasksSummary = object({ projects: arrayOf(projectSummary, 1_000) });
export type TasksSummary = Guarded<typeof isTasksSummary>;

/**
 * Shared by the answers for an open task's history and for an archived chat, so both are read in
 * the same form.
 */
const records = arrayOf(isChatRecord, 100_000);
const oneTask = object({ task: isTaskView });

/**
 * `tasks.close` answers an empty object when there is nothing to tell. For `tasks.list`, `canAdd`
 * and `reason` are checked apart, so the guard does not tie one to the other.
 */
export const tasksResponses = {
  "tasks.list": object(
    { tasks: arrayOf(isTaskView, 1_000), canAdd: bool },
    { reason: oneOf(TASK_CANNOT_ADD_REASONS) },
  ),
  "tasks.summary": isTasksSummary,
  "tasks.create": oneTask,
  "tasks.rename": oneTask,
  "tasks.close": object(
    {},
    { keptFolder: str(1, 4_096), keptBranch: str(1, 300), reason: oneOf(TASK_KEPT_REASONS) },
  ),
  "tasks.merge": object({ status: oneOf(TASK_MERGE_OUTCOMES) }, { files }),
  "tasks.archived": object({ items: arrayOf(isArchivedTask, 200) }),
  "tasks.archiveRead": object({ records }),
  "tasks.history": object({ records }, { active: arrayOf(id, 16) }),
  "tasks.adopt": object({ taskId: id }),
};
