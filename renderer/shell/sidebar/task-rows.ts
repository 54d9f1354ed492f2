/*
 * Works out what the sidebar's rows show from the state of the tasks: the mark, the rows that pass
 * the filter, how many stand before "see all", and the age. Nothing here changes the state or
 * reads the clock, so the same input gives the same result. Filtering, cutting and labelling are
 * separate steps, which the caller puts together.
 */
import type { ProjectView } from "@app/shared/ipc/projects";
import type { TaskView } from "@app/shared/ipc/tasks";
import { splitLooseProjects } from "../../workspace/projects/projects-state.ts";
import {
  busyTaskCount,
  isMainTask,
  isTaskBusy,
  orderTasks,
  parseTimeMs,
  projectNeedsUser,
  projectTasks,
  taskKey,
  taskNeedsUser,
  type TasksState,
} from "../../workspace/tasks/tasks-state.ts";
import type { SidebarFilter } from "./sidebar-layout.ts";

export type TaskRowState =
  | "preparing"
  | "prepFailed"
  | "needsUser"
  | "mergeFailed"
  | "running"
  | "unseen"
  | "age";

/** The one thing a task's row tells about it. */
export function taskRowState(state: TasksState, projectId: string, task: TaskView): TaskRowState {
  // The order is the ranking, and the first match wins. A task that is busy while its merge has
  // failed shows "mergeFailed", not "running".
  if (task.prep === "preparing") return "preparing";
  if (task.prep === "failed") return "prepFailed";
  if (taskNeedsUser(state, projectId, task)) return "needsUser";
  if (task.merge === "failed") return "mergeFailed";
  if (isTaskBusy(task)) return "running";
  // Reached only by quiet tasks: a result not yet looked at gets a dot, all else its age.
  return state.unseen.has(taskKey(projectId, task.id)) ? "unseen" : "age";
}

export type ProjectBadge = "needsUser" | "running" | "unseen";

/** What a closed project's row tells of its tasks. */
export function projectBadge(state: TasksState, projectId: string): ProjectBadge | undefined {
  // One task waiting for the user outweighs any number of running ones.
  if (projectNeedsUser(state, projectId)) return "needsUser";
  if (busyTaskCount(state, projectId) > 0) return "running";
  const { tasks } = projectTasks(state, projectId);
  return tasks.some(({ id }) => state.unseen.has(taskKey(projectId, id))) ? "unseen" : undefined;
}

export interface HeadingTotals {
  readonly running: number;
  readonly needsUser: boolean;
}

/** What goes on in all projects together, quick tasks included. */
export function headingTotals(state: TasksState): HeadingTotals {
  // A project may be in only one of the two maps, and the Set keeps one in both from counting
  // twice: a, b and b, c give a, b, c.
  const ids = [...new Set([...state.projects.keys(), ...state.summary.keys()])];
  return {
    running: ids.reduce((sum, id) => sum + busyTaskCount(state, id), 0),
    needsUser: ids.some((id) => projectNeedsUser(state, id)),
  };
}

export function filterTasks(
  state: TasksState,
  projectId: string,
  tasks: readonly TaskView[],
  filter: SidebarFilter,
): readonly TaskView[] {
  switch (filter) {
    case "all":
      return tasks;
    case "running":
      // Goes by the work itself, not by the mark, so a busy task with a failed merge is listed
      // here too.
      return tasks.filter(isTaskBusy);
    case "needsUser":
      return tasks.filter(
        (task) => taskNeedsUser(state, projectId, task) || task.merge === "failed",
      );
  }
}

/** Rows beyond this wait behind "see all". */
const FEW_ROWS = 5;

export interface VisibleRows<T> {
  readonly rows: readonly T[];
  /** Of all rows, hidden ones included. */
  readonly count: number;
  readonly more: boolean;
  readonly less: boolean;
}

export function visibleLooseRows<T>(rows: readonly T[], seeAll: boolean): VisibleRows<T> {
  // Five rows are shown whole, with neither more nor less. Six give five rows, a count of 6 and
  // more; with seeAll they give six rows and less.
  const many = rows.length > FEW_ROWS;
  return {
    rows: many && !seeAll ? rows.slice(0, FEW_ROWS) : rows,
    count: rows.length,
    more: many && !seeAll,
    less: many && seeAll,
  };
}

/**
 * Puts the tasks in order before cutting, so the rows left are the first of that order.
 */
export const visibleTaskRows = (
  tasks: readonly TaskView[],
  seeAll: boolean,
): VisibleRows<TaskView> => visibleLooseRows(orderTasks(tasks), seeAll);

export interface LooseRow {
  readonly project: ProjectView;
  readonly task: TaskView;
}

/** The quick tasks, what changed last first. */
export function looseTaskRows(
  state: TasksState,
  projects: readonly ProjectView[],
  filter: SidebarFilter,
): readonly LooseRow[] {
  return splitLooseProjects(projects)
    .loose.flatMap((project) => {
      const { tasks } = projectTasks(state, project.id);
      // Falls back to the first task where none is the main one. A project without tasks gives an
      // empty list, which flatMap drops.
      const task = tasks.find(isMainTask) ?? tasks[0];
      return task ? [{ project, task }] : [];
    })
    .toSorted((a, b) => parseTimeMs(b.task.updatedAt) - parseTimeMs(a.task.updatedAt))
    .filter(({ project, task }) => filterTasks(state, project.id, [task], filter).length > 0);
}

export interface AgeLabel {
  readonly key: string;
  readonly count?: number;
}

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

export function ageLabel(iso: string, nowMs: number): AgeLabel {
  // A time ahead of nowMs gives a negative age and so reads as "now". Ninety minutes are past the
  // hour, and 1.5 rounds down to 1 hour.
  const age = nowMs - parseTimeMs(iso);
  if (age < MINUTE_MS) return { key: "ui.sidebar.age.now" };
  if (age < HOUR_MS) return { key: "ui.sidebar.age.minutes", count: Math.floor(age / MINUTE_MS) };
  if (age < DAY_MS) return { key: "ui.sidebar.age.hours", count: Math.floor(age / HOUR_MS) };
  return { key: "ui.sidebar.age.days", count: Math.floor(age / DAY_MS) };
}
