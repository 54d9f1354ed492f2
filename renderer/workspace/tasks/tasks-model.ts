/*
 * Builds the tasks model from its parts around one store, and feeds it with events from the bridge
 * and changes in the projects and approvals models. The lists come first, the choice needs them,
 * and the runs need the choice, so the order of creation matters. `attach` starts the listening,
 * while `load` fetches the summary and shows the open project. The parts' methods are spread into
 * one object, so their names must not clash.
 */
import type { AppEvent, ChatEvent, TaskEvent } from "@app/shared/ipc/events";
import { attachOnce, modelFor } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore } from "../../foundation/store.ts";
import { getApprovals } from "../approvals/approvals-model.ts";
import { getProjectsModel } from "../projects/projects-model.ts";
import { createTaskActions } from "./task-actions.ts";
import { createTaskChoice } from "./task-choice.ts";
import { createTaskLists, type TasksCore } from "./task-lists.ts";
import { createTaskRuns } from "./task-runs.ts";
import { applyTaskEvent } from "./task-tree.ts";
import { INITIAL_TASKS_STATE, projectTasks } from "./tasks-state.ts";

/**
 * Chat notices that mark a task as unseen unless it is in view. Others only tie the run to its
 * task.
 */
const MERGE_NOTICE_TYPES: ReadonlySet<ChatEvent["notice"]["type"]> = new Set([
  "mergeWaiting",
  "merged",
  "mergeResolving",
  "mergeNeedsUser",
  "mergeFailed",
] as const);

export type TasksModel = ReturnType<typeof createTasksModel>;

/** The page's one model of the tasks of every project. */
export const getTasksModel = (bridge: PageBridge): TasksModel =>
  modelFor(bridge, "tasks", () => createTasksModel(bridge));

export function createTasksModel(bridge: PageBridge) {
  const store = createStore(INITIAL_TASKS_STATE);
  const projects = getProjectsModel(bridge);
  const approvals = getApprovals(bridge);
  // Merges one level deep: a map or set given here replaces the old one, and a field given as
  // undefined is cleared.
  const change: TasksCore["change"] = (part) => store.set((state) => ({ ...state, ...part }));
  const core: TasksCore = { bridge, store, change, projects };
  const lists = createTaskLists(core);
  const choice = createTaskChoice(core, lists);
  const runs = createTaskRuns(core, choice, approvals);

  function onTask(event: TaskEvent): void {
    const { projectId, task } = event;
    // Must be read before the event is applied; afterwards the store holds the new task, and the
    // step from running to not running could not be told.
    const before = projectTasks(store.get(), projectId).tasks.find(({ id }) => id === task.id);
    store.set((state) => applyTaskEvent(state, event));
    // A task that was not known before gets no mark, and neither does a closed one, whose old mark
    // `applyTaskEvent` removes.
    if (!event.closed && before?.running && !task.running)
      choice.markUnseen({ projectId, taskId: task.id });
    void lists.refreshSummary();
  }

  function onChat({ projectId, taskId, runId, notice }: ChatEvent): void {
    if (taskId === undefined) return;
    // Each notice moves its run to the end of the map, so runs that keep reporting are the last to
    // be forgotten.
    runs.trackRun(runId, projectId, taskId);
    if (MERGE_NOTICE_TYPES.has(notice.type)) choice.markUnseen({ projectId, taskId });
  }

  function onEvent(event: AppEvent): void {
    if (event.kind === "task") onTask(event);
    if (event.kind === "taskFocus") choice.focusTask(event.projectId, event.taskId);
    if (event.kind === "chat") onChat(event);
    if (event.kind === "run" && event.event.type === "run_finished") {
      // Finds only runs that were tracked earlier and not forgotten since; the end of another run
      // changes nothing here.
      const task = runs.taskOfRun(event.runId);
      if (task) choice.markUnseen(task);
    }
  }

  function followProjects(): void {
    // The subscription does not say what changed, so the last seen values are kept for comparison.
    let { openId, projects: known } = projects.store.get();
    projects.store.subscribe(() => {
      const now = projects.store.get();
      if (now.projects !== known) {
        known = now.projects;
        void lists.listLoose();
      }
      if (now.openId === openId) return;
      openId = now.openId;
      if (openId !== undefined) void choice.showProject(openId);
      // `showProject` clears the mark only once the list is there. This call does it at once for a
      // project whose task was already chosen.
      choice.clearShownUnseen();
    });
  }

  function followApprovals(): void {
    // The ids joined into one string make the comparison easy: "a1|a2" turns into "a2" once "a1"
    // is answered, while a change that leaves the ids alone gives the same string and is skipped.
    const pending = () =>
      approvals.store
        .get()
        .items.map(({ requestId }) => requestId)
        .join("|");
    let seen = pending();
    approvals.store.subscribe(() => {
      const now = pending();
      if (now === seen) return;
      seen = now;
      runs.refreshApprovalTasks();
      void lists.refreshSummary();
    });
  }

  return {
    store,
    async load(): Promise<void> {
      await lists.refreshSummary();
      // Read after the summary has come, so a project opened in the meantime is the one shown.
      const projectId = projects.store.get().openId;
      if (projectId !== undefined) await choice.showProject(projectId);
    },
    attach: attachOnce(() => {
      bridge.onEvent(({ event }) => onEvent(event));
      followProjects();
      followApprovals();
    }),

    ...lists,
    ...choice,
    ...runs,
    ...createTaskActions(core, lists, choice),

    clearError(): void {
      if (store.get().errorKey !== undefined) change({ errorKey: undefined });
    },
  };
}
