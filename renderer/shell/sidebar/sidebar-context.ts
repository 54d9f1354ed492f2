/*
 * Gives the sidebar's groups of actions one set of store, models, navigation and clock to work on,
 * and finds the project on the screen from the tasks' route and the projects' open id.
 */
import type { ProjectView } from "@app/shared/ipc/projects";
import type { Store } from "../../foundation/store.ts";
import type { ProjectsModel } from "../../workspace/projects/projects-model.ts";
import type { TasksModel } from "../../workspace/tasks/tasks-model.ts";
import type { Route } from "../../navigation/routes.ts";
import type { SidebarState } from "./sidebar-state.ts";

/** What the groups of the sidebar's actions share. */
export interface SidebarContext {
  readonly store: Store<SidebarState>;
  readonly change: (part: Partial<SidebarState>) => void;
  readonly tasks: TasksModel;
  readonly projects: ProjectsModel;
  readonly navigate: (route: Route) => void;
  readonly now: () => number;
}

/** The project on the screen, if one is. */
export function openProjectOf(
  tasks: Pick<TasksModel, "store">,
  projects: Pick<ProjectsModel, "store">,
): ProjectView | undefined {
  // The open id outlives the route: on the settings screen a project may still be marked open, so
  // the route is asked first.
  if (tasks.store.get().route !== "projects") return undefined;
  const { openId, projects: known } = projects.store.get();
  return known.find(({ id }) => id === openId);
}
