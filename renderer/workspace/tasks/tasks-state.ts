import type { IpcData } from "@app/shared/ipc/channels";
import type { ProjectSummary, TaskView } from "@app/shared/ipc/tasks";
import { PHASES_AGENT_RUNNING, PHASES_WAITING_USER } from "@app/shared/team/team-phase";
import type { Translator } from "../../foundation/translator.ts";
import type { Route } from "../../navigation/routes.ts";

type TaskList = IpcData<"tasks.list">;

/** One project's tasks, as far as they are known. */
export interface ProjectTasks {
  /** The whole list has been answered; before that, there are only the tasks that events named. */
  readonly listed: boolean;
  readonly tasks: readonly TaskView[];
  readonly canAdd: boolean;
  readonly reason?: TaskList["reason"];
}

export interface TaskRef {
  readonly projectId: string;
  readonly taskId: string;
}

export interface TasksState {
  readonly projects: ReadonlyMap<string, ProjectTasks>;
  /** The chosen task of each project. */
  readonly selected: ReadonlyMap<string, string>;
  /** The projects that are open in the sidebar. */
  readonly expanded: ReadonlySet<string>;
  /** The projects in which something goes on. */
  readonly summary: ReadonlyMap<string, ProjectSummary>;
  /** Keys of tasks whose work ended while the user looked elsewhere. */
  readonly unseen: ReadonlySet<string>;
  /** Keys of tasks whose AI asks for permission. */
  readonly approvalTasks: ReadonlySet<string>;
  readonly route: Route;
  /** The project that was last shown or chosen. */
  readonly lastOpened?: string;
  /** The task whose composer should take the focus. */
  readonly composerFocus?: string;
  /** Why the last list, new task or new name was refused. */
  readonly errorKey?: string;
}

export const INITIAL_TASKS_STATE: TasksState = {
  projects: new Map(),
  selected: new Map(),
  expanded: new Set(),
  summary: new Map(),
  unseen: new Set(),
  approvalTasks: new Set(),
  route: "home",
};

/** Task ids are unique only within their project. No id holds the character between. */
export const taskKey = (projectId: string, taskId: string): string => `${projectId}\0${taskId}`;

const NO_TASKS: ProjectTasks = { listed: false, tasks: [], canAdd: true };

export const projectTasks = (state: TasksState, projectId: string): ProjectTasks =>
  state.projects.get(projectId) ?? NO_TASKS;

/** The main task works in the project's folder itself; the others in copies of it. */
export const isMainTask = (task: TaskView): boolean => task.place === "folder";

/** The chosen task; the main one when that is gone. Nothing where nothing was chosen. */
export function selectedTask(state: TasksState, projectId: string): TaskView | undefined {
  const chosen = state.selected.get(projectId);
  if (chosen === undefined) return undefined;
  const { tasks } = projectTasks(state, projectId);
  return tasks.find(({ id }) => id === chosen) ?? tasks.find(isMainTask);
}

export function taskTitle(task: TaskView, t: Translator): string {
  if (task.title) return task.title;
  if (isMainTask(task)) return t("ui.tasks.mainTitle");
  const { n = 1 } = task;
  return n === 1 ? t("ui.tasks.newTitle") : t("ui.tasks.newTitleNumbered", { n });
}

/** A time in milliseconds; what is not a time counts as the oldest. */
export const parseTimeMs = (iso: string): number => Date.parse(iso) || 0;

/** The main task first, then what changed last. */
export function orderTasks(tasks: readonly TaskView[]): readonly TaskView[] {
  const newest = tasks
    .filter((task) => !isMainTask(task))
    .toSorted(
      (a, b) =>
        parseTimeMs(b.updatedAt) - parseTimeMs(a.updatedAt) ||
        parseTimeMs(b.createdAt) - parseTimeMs(a.createdAt),
    );
  return [...tasks.filter(isMainTask), ...newest];
}

export const isMergeBusy = ({ merge }: TaskView): boolean =>
  merge === "waiting" || merge === "merging" || merge === "resolving";

export const isTaskBusy = (task: TaskView): boolean =>
  task.running ||
  (task.teamPhase !== undefined && PHASES_AGENT_RUNNING.has(task.teamPhase)) ||
  isMergeBusy(task);

export const isTeamWaitingUser = ({ teamPhase }: TaskView): boolean =>
  teamPhase !== undefined && PHASES_WAITING_USER.has(teamPhase);

export const taskNeedsUser = (state: TasksState, projectId: string, task: TaskView): boolean =>
  task.merge === "needsUser" ||
  state.approvalTasks.has(taskKey(projectId, task.id)) ||
  isTeamWaitingUser(task);

/** How many of a project's chats run: by its tasks when they are known, else by the summary. */
export function runningTaskCount(state: TasksState, projectId: string): number {
  const { listed, tasks } = projectTasks(state, projectId);
  if (listed) return tasks.filter(({ running }) => running).length;
  return state.summary.get(projectId)?.running ?? 0;
}

export function busyTaskCount(state: TasksState, projectId: string): number {
  const { listed, tasks } = projectTasks(state, projectId);
  if (listed) return tasks.filter(isTaskBusy).length;
  return state.summary.get(projectId)?.busy ?? 0;
}

/** So many chats of one project may run at a time. */
const RUN_SLOTS = 3;

export const hasFreeRunSlot = (state: TasksState, projectId: string): boolean =>
  runningTaskCount(state, projectId) < RUN_SLOTS;

export function projectNeedsUser(state: TasksState, projectId: string): boolean {
  const { tasks } = projectTasks(state, projectId);
  return (
    tasks.some((task) => taskNeedsUser(state, projectId, task) || task.merge === "failed") ||
    (state.summary.get(projectId)?.needsUser ?? false)
  );
}
