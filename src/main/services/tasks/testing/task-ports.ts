/*
 * Gives tests the ports around a task store with fixed, quiet answers. Only `create` does real
 * work: it passes on to the given store, so records, numbers and the limit on open tasks are real
 * although `canAdd` says no.
 */
import type { TaskCopies, TaskMerge, TasksApiDeps } from "../ports.ts";
import type { TaskStore } from "../task-store.ts";

interface TaskPorts extends Pick<TasksApiDeps, "approvalProjects" | "teamActive" | "teamPhase"> {
  readonly copies: TaskCopies;
  readonly merge: TaskMerge;
}

/** What tasks work with, where nothing merges, nobody waits and no team works. */
export const taskPorts = (store: TaskStore): TaskPorts => ({
  copies: {
    canAdd: async () => ({ ok: false, reason: "noGit" }),
    create: (projectId) => store.createCopy(projectId),
    prepareRun: async (_project, { id }) => `/copies/${id}`,
    unmergedTip: async () => null,
    isClosing: () => false,
    close: async () => ({}),
  },
  merge: { auto: async () => {}, isMerging: () => false, viewState: async () => "idle" },
  approvalProjects: () => [],
  teamActive: () => false,
  teamPhase: () => null,
});
