import type { TaskEvent } from "@app/shared/ipc/events";
import type { TaskView } from "@app/shared/ipc/tasks";
import {
  isMainTask,
  projectTasks,
  taskKey,
  type ProjectTasks,
  type TasksState,
} from "./tasks-state.ts";

const TASKS_MAX = 10;

export function withEntry<K, V>(map: ReadonlyMap<K, V>, key: K, value: V): ReadonlyMap<K, V> {
  return new Map(map).set(key, value);
}

export function withoutEntry<K, V>(map: ReadonlyMap<K, V>, key: K): ReadonlyMap<K, V> {
  const next = new Map(map);
  next.delete(key);
  return next;
}

export function withMember<T>(set: ReadonlySet<T>, member: T): ReadonlySet<T> {
  return set.has(member) ? set : new Set(set).add(member);
}

export function withoutMember<T>(set: ReadonlySet<T>, member: T): ReadonlySet<T> {
  if (!set.has(member)) return set;
  const next = new Set(set);
  next.delete(member);
  return next;
}

/** The list with this task in it: in its old place, else at the end. */
export function putTask(tasks: readonly TaskView[], task: TaskView): readonly TaskView[] {
  return tasks.some(({ id }) => id === task.id)
    ? tasks.map((known) => (known.id === task.id ? task : known))
    : [...tasks, task];
}

/** Says whether one more task may be added, by the count alone: other reasons outlast a closed task. */
function withRoom(entry: ProjectTasks): ProjectTasks {
  const { listed, tasks, canAdd, reason } = entry;
  if (listed && tasks.length >= TASKS_MAX)
    return { listed, tasks, canAdd: false, reason: "tooMany" };
  return reason === "tooMany" ? { listed, tasks, canAdd: true } : { ...entry, canAdd };
}

/** What a task's news changes in the tree. Whether its end was seen is not told here. */
export function applyTaskEvent(state: TasksState, event: TaskEvent): TasksState {
  const { projectId, task } = event;
  const before = projectTasks(state, projectId);
  const tasks = event.closed
    ? before.tasks.filter(({ id }) => id !== task.id)
    : putTask(before.tasks, task);
  const projects = withEntry(state.projects, projectId, withRoom({ ...before, tasks }));
  if (!event.closed) return { ...state, projects };

  const unseen = withoutMember(state.unseen, taskKey(projectId, task.id));
  if (state.selected.get(projectId) !== task.id) return { ...state, projects, unseen };
  const main = tasks.find(isMainTask);
  const selected = main
    ? withEntry(state.selected, projectId, main.id)
    : withoutEntry(state.selected, projectId);
  return { ...state, projects, unseen, selected };
}
