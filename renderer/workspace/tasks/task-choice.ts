/*
 * Decides which project and task is in front, and from that which ended tasks count as unseen,
 * where a new task goes and whether a wish for the composer's focus still holds. The choice lives
 * in the shared tasks store, while the open project is read from the projects model. Methods that
 * move the view write the new choice first and clear the unseen mark afterwards, because the
 * clearing reads the store. Showing a project also waits for its list before a task is picked.
 */
import type { Route } from "../../navigation/routes.ts";
import type { TaskLists, TasksCore } from "./task-lists.ts";
import { withEntry, withMember, withoutMember } from "./task-tree.ts";
import { isMainTask, projectTasks, selectedTask, taskKey, type TaskRef } from "./tasks-state.ts";

export type TaskChoice = ReturnType<typeof createTaskChoice>;

/** Which project and task is in front, and which tasks have ended unseen. */
export function createTaskChoice(
  { store, change, projects }: TasksCore,
  { ensureListed }: TaskLists,
) {
  const openProjectId = () => projects.store.get().openId;

  // All three must hold. A chosen task that is gone counts as the main one here, since
  // `selectedTask` answers so.
  const inView = (projectId: string, taskId: string): boolean =>
    store.get().route === "projects" &&
    openProjectId() === projectId &&
    selectedTask(store.get(), projectId)?.id === taskId;

  function markUnseen({ projectId, taskId }: TaskRef): void {
    const { unseen } = store.get();
    // `withMember` returns the same set when the key is already in it, so comparing the sets tells
    // whether there is anything to write.
    const next = withMember(unseen, taskKey(projectId, taskId));
    if (next !== unseen && !inView(projectId, taskId)) change({ unseen: next });
  }

  /** What is on the screen has been seen. */
  function clearShownUnseen(): void {
    const projectId = openProjectId();
    const { route, unseen } = store.get();
    if (route !== "projects" || projectId === undefined) return;
    // Undefined as long as nothing was chosen in this project; then no mark is removed.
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
    // `lastOpened` is written before the wait, so that the check after it can notice a project
    // shown later. With an empty task id, `taskKey` gives the prefix shared by the project's
    // tasks: for "p" it fits a wish for "p" and "t1", but not one for "p2" and "t1", because the
    // separator is part of it.
    change({
      lastOpened: projectId,
      expanded: withMember(store.get().expanded, projectId),
      composerFocus: keptFocus((key) => key.startsWith(taskKey(projectId, ""))),
    });
    await ensureListed(projectId);
    const { tasks } = projectTasks(store.get(), projectId);
    // Read after the wait, so a choice made meanwhile counts. If that task is gone the main one is
    // taken, else the first.
    const chosen = store.get().selected.get(projectId);
    const task = tasks.find(({ id }) => id === chosen) ?? tasks.find(isMainTask) ?? tasks[0];
    if (!task) return;
    // Another project may have been shown while this one's list was on its way.
    if (store.get().lastOpened === projectId) select(projectId, task.id);
    else change({ selected: withEntry(store.get().selected, projectId, task.id) });
  }

  function focusTask(projectId: string, taskId: string): void {
    const { selected, expanded } = store.get();
    // Chosen before the project is opened, so that `showProject` finds this task and keeps it.
    change({
      selected: withEntry(selected, projectId, taskId),
      lastOpened: projectId,
      expanded: withMember(expanded, projectId),
      composerFocus: keptFocus((key) => key === taskKey(projectId, taskId)),
    });
    // Opening a project that is open already would leave `openId` as it is, and whoever follows
    // that id would not show it; hence the direct call.
    if (openProjectId() === projectId) void showProject(projectId);
    else projects.open(projectId); // showing it follows from that
    clearShownUnseen();
  }

  return {
    inView,
    markUnseen,
    clearShownUnseen,
    select,
    showProject,
    focusTask,
    /** The open project, where projects are shown; anywhere else the last one that was. */
    target(): string | undefined {
      // The last opened project also stands in when the route is "projects" but no project is
      // open.
      const { route, lastOpened } = store.get();
      return (route === "projects" ? openProjectId() : undefined) ?? lastOpened;
    },
    setRoute(route: Route): void {
      if (route === store.get().route) return;
      // Leaving the projects drops any wish for the focus, whichever task it was for.
      change({ route, composerFocus: keptFocus(() => route === "projects") });
      clearShownUnseen();
    },
    toggleExpanded(projectId: string): void {
      const { expanded } = store.get();
      const opens = !expanded.has(projectId);
      change({
        expanded: opens ? withMember(expanded, projectId) : withoutMember(expanded, projectId),
      });
      // Folding a project up fetches nothing, and neither does opening one whose list is known.
      if (opens) void ensureListed(projectId);
    },

    requestComposerFocus: (projectId: string, taskId: string) =>
      change({ composerFocus: taskKey(projectId, taskId) }),
    clearComposerFocus(): void {
      if (store.get().composerFocus !== undefined) change({ composerFocus: undefined });
    },
    wantsComposerFocus: (projectId: string, taskId: string): boolean =>
      store.get().composerFocus === taskKey(projectId, taskId),
  };
}
