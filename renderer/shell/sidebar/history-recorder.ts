/*
 * Keeps the visited places in the sidebar state and walks through them for back and forward. After
 * start, record reads the shown place from the task and project stores and adds it. A step sets
 * heading before it opens its entry, and until that place is reached record adds nothing, so going
 * back does not count as a new visit.
 */
import { projectTasks, selectedTask } from "../../workspace/tasks/tasks-state.ts";
import { pushHistory, samePlace, stepHistory, type NavEntry } from "./nav-history.ts";
import type { SidebarContext } from "./sidebar-context.ts";

/** Remembers the places the user was at, and goes back to them. */
export function historyRecorder({ store, change, tasks, projects, navigate }: SidebarContext) {
  let recording = false;
  /** On the way to this entry, the places in between are nobody's steps. */
  let heading: NavEntry | undefined;

  function placeShown(): NavEntry {
    const { route } = tasks.store.get();
    const { openId: projectId } = projects.store.get();
    // On other routes the open project is left out, so the same screen counts as one place
    // whichever project is open behind it.
    if (route !== "projects" || projectId === undefined) return { route };
    const task = selectedTask(tasks.store.get(), projectId);
    return { route, projectId, ...(task && { taskId: task.id }) };
  }

  function record(): void {
    if (!recording) return;
    const { history } = store.get();
    const place = placeShown();
    if (!heading) {
      const next = pushHistory(history, place);
      // pushHistory returns the same object when the place is unchanged, which spares the store a
      // change.
      if (next !== history) change({ history: next });
      return;
    }
    // The task is not compared, because the project may open with another one. The entry is then
    // corrected to the task really shown.
    if (place.route !== heading.route || place.projectId !== heading.projectId) return;
    heading = undefined;
    if (place.taskId !== undefined)
      change({ history: { ...history, entries: history.entries.with(history.index, place) } });
  }

  /** Whether there is still something to go to: projects are removed, and tasks closed. */
  function stillThere({ projectId, taskId }: NavEntry): boolean {
    if (projectId === undefined) return true;
    if (!projects.store.get().projects.some(({ id }) => id === projectId)) return false;
    // Until the project's tasks are listed, a task that is not found may still exist, so its entry
    // is kept.
    const { listed, tasks: known } = projectTasks(tasks.store.get(), projectId);
    return taskId === undefined || !listed || known.some(({ id }) => id === taskId);
  }

  function goTo(entry: NavEntry): void {
    const { route, projectId, taskId } = entry;
    // Set before the calls below, since they can change the stores and lead to record.
    heading = entry;
    if (route === "projects") {
      if (projectId !== undefined && taskId !== undefined) tasks.focusTask(projectId, taskId);
      else projects.open(projectId);
    }
    navigate(route);
    if (samePlace(placeShown(), entry)) heading = undefined;
  }

  function step(by: 1 | -1): void {
    const here = placeShown();
    let found = stepHistory(store.get().history, by);
    // With entries A, B, A at index 2 and B removed, a step back skips B, then the first A as the
    // place already shown, and ends with no change.
    while (found && (!stillThere(found.entry) || samePlace(found.entry, here)))
      found = stepHistory(found.history, by);
    if (!found) return;
    change({ history: found.history });
    goTo(found.entry);
  }

  return {
    record,
    start(): void {
      recording = true;
      record();
    },
    back: () => step(-1),
    forward: () => step(1),
  };
}
