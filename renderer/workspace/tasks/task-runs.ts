import type { ApprovalsModel } from "../approvals/approvals-model.ts";
import type { TaskChoice } from "./task-choice.ts";
import type { TasksCore } from "./task-lists.ts";
import { taskKey, type TaskRef } from "./tasks-state.ts";

/** Runs beyond this are forgotten, the one that was reported longest ago first. */
const RUN_TASK_MAP_MAX = 500;

/** Which run works for which task. */
export function createTaskRuns(
  { store, change }: TasksCore,
  { focusTask }: TaskChoice,
  approvals: ApprovalsModel,
) {
  const runTasks = new Map<string, TaskRef>();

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

  return {
    refreshApprovalTasks,
    trackRun,
    taskOfRun: (runId: string): TaskRef | undefined => runTasks.get(runId),
    focusRun(runId: string): boolean {
      const task = runTasks.get(runId);
      if (task) focusTask(task.projectId, task.taskId);
      return task !== undefined;
    },
  };
}
