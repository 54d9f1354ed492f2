import type { IpcRequest } from "@app/shared/ipc/channels";
import type { ProjectsModel } from "../../workspace/projects/projects-model.ts";
import type { TasksModel } from "../../workspace/tasks/tasks-model.ts";
import { isMainTask, projectTasks, type TasksState } from "../../workspace/tasks/tasks-state.ts";
import { openProjectOf, type SidebarContext } from "./sidebar-context.ts";
import { LOOSE_CREATING_KEY } from "./sidebar-state.ts";

/** A second press of a nervous finger makes no second task. */
export const CREATE_DEBOUNCE_MS = 2_000;

/** Why the project takes no further task, as far as that is known. */
function refusalKey(state: TasksState, projectId: string): string | undefined {
  const { listed, canAdd, reason } = projectTasks(state, projectId);
  return listed && !canAdd && reason ? `ui.tasks.cannotAdd.${reason}` : undefined;
}

/** A project that takes no task and has no reason for it: tasks beside the main one don't exist here. */
function tasksAreOffered(state: TasksState, projectId: string): boolean {
  const { listed, canAdd, reason } = projectTasks(state, projectId);
  return !listed || canAdd || reason !== undefined;
}

export interface AddTaskState {
  readonly offered: boolean;
  readonly disabled: boolean;
  readonly creating: boolean;
  readonly titleKey?: string;
}

export function addTaskState(
  state: TasksState,
  projectId: string,
  creating: string | undefined,
): AddTaskState {
  const titleKey = refusalKey(state, projectId);
  const offered = tasksAreOffered(state, projectId);
  return {
    offered,
    disabled: !offered || creating !== undefined || titleKey !== undefined,
    creating: creating === projectId,
    ...(titleKey && { titleKey }),
  };
}

/** Whether the shortcut makes a task now. Outside a project it makes a quick task, which always can be. */
export function shortcutTaskState(
  tasks: Pick<TasksModel, "store">,
  projects: Pick<ProjectsModel, "store">,
): { readonly disabled: boolean; readonly titleKey?: string } {
  const project = openProjectOf(tasks, projects);
  if (!project || project.loose) return { disabled: false };
  const { disabled, titleKey } = addTaskState(tasks.store.get(), project.id, undefined);
  return { disabled, ...(titleKey && { titleKey }) };
}

export function taskCreation({ store, change, tasks, projects, navigate, now }: SidebarContext) {
  let lastStart = -Infinity;

  /** One new task at a time, from wherever it is asked for. */
  async function creating(where: string, make: () => Promise<void>): Promise<void> {
    const start = now();
    if (store.get().creating !== undefined || start - lastStart < CREATE_DEBOUNCE_MS) return;
    lastStart = start;
    change({ creating: where });
    try {
      await make();
    } finally {
      change({ creating: undefined });
    }
  }

  const createIn = (projectId: string, source: IpcRequest<"tasks.create">["source"]) =>
    creating(projectId, async () => {
      if (await tasks.create(source, projectId)) navigate("projects");
    });

  const addLoose = () =>
    creating(LOOSE_CREATING_KEY, async () => {
      change({ looseError: undefined });
      const answer = await projects.createLoose();
      if ("errorKey" in answer) return change({ looseError: answer.errorKey });
      const { id } = answer.project;
      await tasks.ensureListed(id);
      const task = projectTasks(tasks.store.get(), id).tasks.find(isMainTask);
      if (task) {
        tasks.requestComposerFocus(id, task.id);
        tasks.focusTask(id, task.id);
      } else projects.open(id);
      navigate("projects");
    });

  return {
    addLoose,
    async addTask(projectId: string): Promise<void> {
      const { disabled } = addTaskState(tasks.store.get(), projectId, store.get().creating);
      if (!disabled) await createIn(projectId, "addRow");
    },
    async newTask(): Promise<void> {
      if (store.get().creating !== undefined || shortcutTaskState(tasks, projects).disabled) return;
      const project = openProjectOf(tasks, projects);
      if (project && !project.loose) await createIn(project.id, "shortcut");
      else await addLoose();
    },
  };
}
