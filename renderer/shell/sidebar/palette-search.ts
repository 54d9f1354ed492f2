/*
 * Finds projects and tasks by a part of their title and names the keys that steer the palette.
 * Query and titles are folded in the same way before they are compared. Each project comes ahead
 * of its own tasks, and the loose projects follow with their tasks alone.
 */
import type { ProjectView } from "@app/shared/ipc/projects";
import type { TaskView } from "@app/shared/ipc/tasks";
import { splitLooseProjects } from "../../workspace/projects/projects-state.ts";
import { orderTasks, projectTasks, type TasksState } from "../../workspace/tasks/tasks-state.ts";

export type PaletteResult =
  | { readonly kind: "project"; readonly projectId: string; readonly label: string }
  | {
      readonly kind: "task";
      readonly projectId: string;
      readonly taskId: string;
      readonly label: string;
    };

const RESULTS_MAX = 20;

/** Lower case without marks: people in a hurry type "de" for "Đề". */
export function foldSearchText(text: string): string {
  // NFD parts a letter from its marks so that the marks can be dropped. "đ" has no such parts and
  // needs its own replacement.
  return text.toLowerCase().normalize("NFD").replace(/\p{M}/gu, "").replaceAll("đ", "d");
}

export function paletteSearch(
  projects: readonly ProjectView[],
  state: TasksState,
  query: string,
  titleOf: (task: TaskView, project: ProjectView) => string,
): readonly PaletteResult[] {
  // A blank query gives an empty needle, which every title contains, so the list starts with the
  // first entries in order.
  const needle = foldSearchText(query.trim());
  const matches = (text: string) => foldSearchText(text).includes(needle);
  const groups = splitLooseProjects(projects);
  const results: PaletteResult[] = [];

  // Only the task's own title is matched; the project title in the label does not count.
  const addTasks = (project: ProjectView, labelOf: (title: string) => string) => {
    const { id: projectId } = project;
    for (const task of orderTasks(projectTasks(state, projectId).tasks)) {
      const title = titleOf(task, project);
      if (matches(title))
        results.push({ kind: "task", projectId, taskId: task.id, label: labelOf(title) });
    }
  };
  for (const project of groups.projects) {
    // The limit is checked between projects, not within one: 18 results and five matching tasks
    // make 23, which the final slice cuts to 20.
    if (results.length >= RESULTS_MAX) break;
    if (matches(project.title))
      results.push({ kind: "project", projectId: project.id, label: project.title });
    addTasks(project, (title) => `${project.title} · ${title}`);
  }
  for (const project of groups.loose) {
    if (results.length >= RESULTS_MAX) break;
    addTasks(project, (title) => title);
  }
  return results.slice(0, RESULTS_MAX);
}

export type PaletteKey = "down" | "up" | "enter";

const PALETTE_KEYS: Readonly<Partial<Record<string, PaletteKey>>> = {
  ArrowDown: "down",
  ArrowUp: "up",
  Enter: "enter",
};

/** While an input method composes a word, the keys are its own. */
export const paletteKeyOf = (event: {
  readonly key: string;
  readonly isComposing: boolean;
}): PaletteKey | undefined => (event.isComposing ? undefined : PALETTE_KEYS[event.key]);
