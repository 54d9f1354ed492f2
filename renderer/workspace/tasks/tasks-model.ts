import type { IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { AppEvent, ChatEvent, TaskEvent } from "@app/shared/ipc/events";
import type { TaskView } from "@app/shared/ipc/tasks";
import { ipcErrorKey } from "../../foundation/ipc-error-key.ts";
import { attachOnce, modelFor } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore } from "../../foundation/store.ts";
import type { Route } from "../../navigation/routes.ts";
import { getApprovals } from "../approvals/approvals-model.ts";
import { getProjectsModel } from "../projects/projects-model.ts";
import { splitLooseProjects } from "../projects/projects-state.ts";
import { applyTaskEvent, putTask, withEntry, withMember, withoutMember } from "./task-tree.ts";
import {
  INITIAL_TASKS_STATE,
  isMainTask,
  projectTasks,
  selectedTask,
  taskKey,
  type TasksState,
} from "./tasks-state.ts";

/** Runs beyond this are forgotten, the one that was reported longest ago first. */
const RUN_TASK_MAP_MAX = 500;

const MERGE_NOTICE_TYPES: ReadonlySet<ChatEvent["notice"]["type"]> = new Set([
  "mergeWaiting",
  "merged",
  "mergeResolving",
  "mergeNeedsUser",
  "mergeFailed",
] as const);

export interface TaskRef {
  readonly projectId: string;
  readonly taskId: string;
}

export type CloseAnswer = IpcData<"tasks.close"> & { readonly errorKey?: string };

export type AdoptAnswer =
  | { readonly ok: true; readonly taskId: string }
  | { readonly ok: false; readonly key: string; readonly reason?: string };

export type TasksModel = ReturnType<typeof createTasksModel>;

/** The page's one model of the tasks of every project. */
export const getTasksModel = (bridge: PageBridge): TasksModel =>
  modelFor(bridge, "tasks", () => createTasksModel(bridge));

export function createTasksModel(bridge: PageBridge) {
  const store = createStore(INITIAL_TASKS_STATE);
  const change = (part: Partial<TasksState>) => store.set((state) => ({ ...state, ...part }));
  const projects = getProjectsModel(bridge);
  const approvals = getApprovals(bridge);
  const runTasks = new Map<string, TaskRef>();
  const listing = new Map<string, Promise<void>>();
  let summaryRequests = 0;

  const openProjectId = () => projects.store.get().openId;

  async function refreshSummary(): Promise<void> {
    const request = ++summaryRequests;
    const answer = await bridge.invoke("tasks.summary", {});
    if (!answer.ok || request !== summaryRequests) return;
    change({ summary: new Map(answer.data.projects.map((entry) => [entry.projectId, entry])) });
  }

  async function list(projectId: string): Promise<void> {
    const answer = await bridge.invoke("tasks.list", { projectId });
    if (!answer.ok) return change({ errorKey: ipcErrorKey(answer.error) });
    change({
      projects: withEntry(store.get().projects, projectId, { ...answer.data, listed: true }),
    });
  }

  /** Fetches a project's tasks once. Everybody who asks meanwhile waits for the same answer. */
  function ensureListed(projectId: string): Promise<void> {
    if (projectTasks(store.get(), projectId).listed) return Promise.resolve();
    let request = listing.get(projectId);
    if (!request) {
      request = list(projectId).finally(() => listing.delete(projectId));
      listing.set(projectId, request);
    }
    return request;
  }

  async function listLoose(): Promise<void> {
    const { loose } = splitLooseProjects(projects.store.get().projects);
    await Promise.all(loose.map(({ id }) => ensureListed(id)));
  }

  const inView = (projectId: string, taskId: string): boolean =>
    store.get().route === "projects" &&
    openProjectId() === projectId &&
    selectedTask(store.get(), projectId)?.id === taskId;

  function markUnseen({ projectId, taskId }: TaskRef): void {
    const { unseen } = store.get();
    const next = withMember(unseen, taskKey(projectId, taskId));
    if (next !== unseen && !inView(projectId, taskId)) change({ unseen: next });
  }

  /** What is on the screen has been seen. */
  function clearShownUnseen(): void {
    const projectId = openProjectId();
    const { route, unseen } = store.get();
    if (route !== "projects" || projectId === undefined) return;
    const shown = selectedTask(store.get(), projectId);
    const next = shown ? withoutMember(unseen, taskKey(projectId, shown.id)) : unseen;
    if (next !== unseen) change({ unseen: next });
  }

  /** The wish for the focus, unless it was for a place that is being left. */
  const keptFocus = (stays: (key: string) => boolean): string | undefined => {
    const { composerFocus } = store.get();
    return composerFocus !== undefined && stays(composerFocus) ? composerFocus : undefined;
  };

  function select(projectId: string, taskId: string): void {
    change({
      selected: withEntry(store.get().selected, projectId, taskId),
      lastOpened: projectId,
      composerFocus: keptFocus((key) => key === taskKey(projectId, taskId)),
    });
    clearShownUnseen();
  }

  async function showProject(projectId: string): Promise<void> {
    change({
      lastOpened: projectId,
      expanded: withMember(store.get().expanded, projectId),
      composerFocus: keptFocus((key) => key.startsWith(taskKey(projectId, ""))),
    });
    await ensureListed(projectId);
    const { tasks } = projectTasks(store.get(), projectId);
    const chosen = store.get().selected.get(projectId);
    const task = tasks.find(({ id }) => id === chosen) ?? tasks.find(isMainTask) ?? tasks[0];
    if (!task) return;
    // Another project may have been shown while this one's list was on its way.
    if (store.get().lastOpened === projectId) select(projectId, task.id);
    else change({ selected: withEntry(store.get().selected, projectId, task.id) });
  }

  function focusTask(projectId: string, taskId: string): void {
    const { selected, expanded } = store.get();
    change({
      selected: withEntry(selected, projectId, taskId),
      lastOpened: projectId,
      expanded: withMember(expanded, projectId),
      composerFocus: keptFocus((key) => key === taskKey(projectId, taskId)),
    });
    if (openProjectId() === projectId) void showProject(projectId);
    else projects.open(projectId); // showing it follows from that
    clearShownUnseen();
  }

  /** Which tasks wait for a permission, by the runs that ask. */
  function refreshApprovalTasks(): void {
    const keys = new Set<string>();
    for (const { runId } of approvals.store.get().items) {
      const task = runTasks.get(runId);
      if (task) keys.add(taskKey(task.projectId, task.taskId));
    }
    const { approvalTasks } = store.get();
    const same =
      keys.size === approvalTasks.size && [...keys].every((key) => approvalTasks.has(key));
    if (!same) change({ approvalTasks: keys });
  }

  function trackRun(runId: string, projectId: string, taskId: string): void {
    runTasks.delete(runId); // so that it stands last again
    runTasks.set(runId, { projectId, taskId });
    for (const oldest of runTasks.keys()) {
      if (runTasks.size <= RUN_TASK_MAP_MAX) break;
      runTasks.delete(oldest);
    }
    refreshApprovalTasks();
  }

  function onTask(event: TaskEvent): void {
    const { projectId, task } = event;
    const before = projectTasks(store.get(), projectId).tasks.find(({ id }) => id === task.id);
    store.set((state) => applyTaskEvent(state, event));
    if (!event.closed && before?.running && !task.running)
      markUnseen({ projectId, taskId: task.id });
    void refreshSummary();
  }

  function onChat({ projectId, taskId, runId, notice }: ChatEvent): void {
    if (taskId === undefined) return;
    trackRun(runId, projectId, taskId);
    if (MERGE_NOTICE_TYPES.has(notice.type)) markUnseen({ projectId, taskId });
  }

  function onEvent(event: AppEvent): void {
    if (event.kind === "task") onTask(event);
    if (event.kind === "taskFocus") focusTask(event.projectId, event.taskId);
    if (event.kind === "chat") onChat(event);
    if (event.kind === "run" && event.event.type === "run_finished") {
      const task = runTasks.get(event.runId);
      if (task) markUnseen(task);
    }
  }

  function followProjects(): void {
    let { openId, projects: known } = projects.store.get();
    projects.store.subscribe(() => {
      const now = projects.store.get();
      if (now.projects !== known) {
        known = now.projects;
        void listLoose();
      }
      if (now.openId === openId) return;
      openId = now.openId;
      if (openId !== undefined) void showProject(openId);
      clearShownUnseen();
    });
  }

  function followApprovals(): void {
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
      refreshApprovalTasks();
      void refreshSummary();
    });
  }

  /** The open project, where projects are shown; anywhere else the last one that was. */
  function target(): string | undefined {
    const { route, lastOpened } = store.get();
    return (route === "projects" ? openProjectId() : undefined) ?? lastOpened;
  }

  const putKnownTask = (projectId: string, task: TaskView) => {
    const entry = projectTasks(store.get(), projectId);
    const tasks = putTask(entry.tasks, task);
    change({ projects: withEntry(store.get().projects, projectId, { ...entry, tasks }) });
  };

  return {
    store,
    async load(): Promise<void> {
      await refreshSummary();
      const projectId = openProjectId();
      if (projectId !== undefined) await showProject(projectId);
    },
    attach: attachOnce(() => {
      bridge.onEvent(({ event }) => onEvent(event));
      followProjects();
      followApprovals();
    }),

    setRoute(route: Route): void {
      if (route === store.get().route) return;
      change({ route, composerFocus: keptFocus(() => route === "projects") });
      clearShownUnseen();
    },
    target,
    inView,
    select,
    showProject,
    focusTask,
    ensureListed,
    listLoose,
    toggleExpanded(projectId: string): void {
      const { expanded } = store.get();
      const opens = !expanded.has(projectId);
      change({
        expanded: opens ? withMember(expanded, projectId) : withoutMember(expanded, projectId),
      });
      if (opens) void ensureListed(projectId);
    },

    requestComposerFocus: (projectId: string, taskId: string) =>
      change({ composerFocus: taskKey(projectId, taskId) }),
    clearComposerFocus(): void {
      if (store.get().composerFocus !== undefined) change({ composerFocus: undefined });
    },
    wantsComposerFocus: (projectId: string, taskId: string): boolean =>
      store.get().composerFocus === taskKey(projectId, taskId),

    trackRun,
    taskOfRun: (runId: string): TaskRef | undefined => runTasks.get(runId),
    focusRun(runId: string): boolean {
      const task = runTasks.get(runId);
      if (task) focusTask(task.projectId, task.taskId);
      return task !== undefined;
    },

    async create(
      source: IpcRequest<"tasks.create">["source"],
      projectId: string | undefined = target(),
    ): Promise<boolean> {
      if (projectId === undefined) return false;
      const answer = await bridge.invoke("tasks.create", { projectId, source });
      if (!answer.ok) {
        change({ errorKey: ipcErrorKey(answer.error) });
        return false;
      }
      const { task } = answer.data;
      const { tasks } = projectTasks(store.get(), projectId);
      // Its event may have come first, and tells more.
      if (!tasks.some(({ id }) => id === task.id)) putKnownTask(projectId, task);
      change({ errorKey: undefined });
      focusTask(projectId, task.id);
      return true;
    },
    async rename(projectId: string, taskId: string, title: string): Promise<boolean> {
      const answer = await bridge.invoke("tasks.rename", { projectId, taskId, title });
      if (answer.ok) putKnownTask(projectId, answer.data.task);
      else change({ errorKey: ipcErrorKey(answer.error) });
      return answer.ok;
    },
    /** The task leaves the tree by the event that follows. */
    async close(projectId: string, taskId: string, discard: boolean): Promise<CloseAnswer> {
      const answer = await bridge.invoke("tasks.close", {
        projectId,
        taskId,
        ...(discard && { discard }),
      });
      if (answer.ok) return answer.data;
      return { errorKey: ipcErrorKey(answer.error) ?? "errors.unknown" };
    },
    /** Makes a quick task a task of a project. */
    async adopt(projectId: string, targetProjectId: string): Promise<AdoptAnswer> {
      const answer = await bridge.invoke("tasks.adopt", { projectId, targetProjectId });
      if (answer.ok) return { ok: true, taskId: answer.data.taskId };
      const { reason } = answer.error;
      const key = ipcErrorKey(answer.error) ?? "errors.unknown";
      return { ok: false, key, ...(reason !== undefined && { reason }) };
    },
    /** Answers why not; what came of it is told by the chat's notices. */
    async merge(projectId: string, taskId: string): Promise<string | undefined> {
      const answer = await bridge.invoke("tasks.merge", { projectId, taskId });
      return answer.ok ? undefined : ipcErrorKey(answer.error);
    },
    /** Has the next `ensureListed` ask again. */
    forgetList(projectId: string): void {
      const entry = projectTasks(store.get(), projectId);
      change({ projects: withEntry(store.get().projects, projectId, { ...entry, listed: false }) });
    },
    clearError(): void {
      if (store.get().errorKey !== undefined) change({ errorKey: undefined });
    },
  };
}
