/*
 * Fetches the summary and the task lists from the main process and keeps them in the shared tasks
 * store. A project's list is marked as `listed` once it has been answered, and from then on it is
 * patched by single tasks instead of being fetched again, until it is forgotten. Callers who need
 * a list go through `ensureListed`, which shares a request that is under way.
 */
import type { TaskView } from "@app/shared/ipc/tasks";
import { ipcErrorKey } from "../../foundation/ipc-error-key.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import type { Store } from "../../foundation/store.ts";
import type { ProjectsModel } from "../projects/projects-model.ts";
import { splitLooseProjects } from "../projects/projects-state.ts";
import { putTask, withEntry } from "./task-tree.ts";
import { projectTasks, type TasksState } from "./tasks-state.ts";

/** What the parts of the tasks' model share. */
export interface TasksCore {
  readonly bridge: PageBridge;
  readonly store: Store<TasksState>;
  readonly change: (part: Partial<TasksState>) => void;
  readonly projects: ProjectsModel;
}

export type TaskLists = ReturnType<typeof createTaskLists>;

/** The tasks of each project, as the main process tells them. */
export function createTaskLists({ bridge, store, change, projects }: TasksCore) {
  // The requests under way, by project id. One leaves when it settles, so a refused list can be
  // asked for again.
  const listing = new Map<string, Promise<void>>();
  let summaryRequests = 0;

  async function refreshSummary(): Promise<void> {
    // Only the latest request may write. With 1 and 2 under way, the answer to 1 finds the counter
    // at 2 and is dropped, even if it arrives last.
    const request = ++summaryRequests;
    const answer = await bridge.invoke("tasks.summary", {});
    if (!answer.ok || request !== summaryRequests) return;
    change({ summary: new Map(answer.data.projects.map((entry) => [entry.projectId, entry])) });
  }

  async function list(projectId: string): Promise<void> {
    const answer = await bridge.invoke("tasks.list", { projectId });
    // The promise resolves on a refusal too, with `listed` still false; waiting for it does not
    // prove that there is a list.
    if (!answer.ok) return change({ errorKey: ipcErrorKey(answer.error) });
    // The store is read after the answer, so what other projects got meanwhile is kept. This
    // project's entry is replaced as a whole.
    change({
      projects: withEntry(store.get().projects, projectId, { ...answer.data, listed: true }),
    });
  }

  /** Fetches a project's tasks once. Everybody who asks meanwhile waits for the same answer. */
  function ensureListed(projectId: string): Promise<void> {
    if (projectTasks(store.get(), projectId).listed) return Promise.resolve();
    let request = listing.get(projectId);
    if (!request) {
      // `finally` runs its callback later, never within this call, so the entry is set before it
      // is deleted.
      request = list(projectId).finally(() => listing.delete(projectId));
      listing.set(projectId, request);
    }
    return request;
  }

  async function listLoose(): Promise<void> {
    const { loose } = splitLooseProjects(projects.store.get().projects);
    await Promise.all(loose.map(({ id }) => ensureListed(id)));
  }

  return {
    refreshSummary,
    ensureListed,
    listLoose,
    putKnownTask(projectId: string, task: TaskView): void {
      // A project not known yet starts with an empty entry that is not `listed`, so its whole list
      // is still fetched later.
      const entry = projectTasks(store.get(), projectId);
      const tasks = putTask(entry.tasks, task);
      change({ projects: withEntry(store.get().projects, projectId, { ...entry, tasks }) });
    },
    /** Has the next `ensureListed` ask again. */
    forgetList(projectId: string): void {
      const entry = projectTasks(store.get(), projectId);
      // The known tasks stay in place until the new answer replaces them.
      change({ projects: withEntry(store.get().projects, projectId, { ...entry, listed: false }) });
    },
  };
}
