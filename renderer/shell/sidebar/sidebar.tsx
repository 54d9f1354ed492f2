/*
 * Connects the sidebar's stores with what is drawn. The container makes the model from the bridge,
 * tells its tasks which route is on, and hands it to Sidebar. Sidebar reads four stores and
 * gathers their values into one set of props, which goes to either the narrow or the wide rail.
 * The dialog and the palette are drawn beside the rail, so they work in both widths.
 */
import type { ProjectView } from "@app/shared/ipc/projects";
import { useEffect, type ReactNode } from "react";
import { useModel } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { useStore } from "../../foundation/store.ts";
import type { TasksState } from "../../workspace/tasks/tasks-state.ts";
import type { RailItem, Route } from "../../navigation/routes.ts";
import type { SidebarFilter } from "./sidebar-layout.ts";
import { CollapsedRail } from "./collapsed-rail.tsx";
import { CommandPalette } from "./command-palette.tsx";
import { ExpandedRail } from "./expanded-rail.tsx";
import { TaskDialog } from "./sidebar-dialogs.tsx";
import { createSidebarModel, type SidebarModel } from "./sidebar-model.ts";
import type { SidebarState } from "./sidebar-state.ts";

export interface SidebarFrame {
  readonly route: Route;
  readonly items: readonly RailItem[];
  readonly tools?: readonly RailItem[];
  readonly onRoute: (route: Route) => void;
  /** What stands at the bottom of the rail. */
  readonly foot?: ReactNode | ((collapsed: boolean) => ReactNode);
  readonly logoDataUrl?: string | null;
  /** For the narrow rail. */
  readonly markDataUrl?: string | null;
}

/** What a rail draws, wide or narrow. */
export interface RailProps extends SidebarFrame {
  readonly model: SidebarModel;
  readonly state: SidebarState;
  readonly tasks: TasksState;
  readonly projects: readonly ProjectView[];
  readonly filter: SidebarFilter;
  /** The project on the screen. */
  readonly openId?: string;
  /** The list of projects is on the screen. */
  readonly listOpen: boolean;
}

export interface SidebarContainerProps extends SidebarFrame {
  readonly bridge: PageBridge;
  readonly navigate: (route: Route) => void;
}

export function SidebarContainer({ bridge, navigate, ...frame }: SidebarContainerProps) {
  const model = useModel(() => createSidebarModel(bridge, navigate), [bridge]);
  const { route } = frame;
  // Runs after drawing, and again when the model is replaced, since a new model hasn't been told
  // the route yet.
  useEffect(() => model.tasks.setRoute(route), [model, route]);
  return <Sidebar {...frame} model={model} />;
}

export interface SidebarProps extends SidebarFrame {
  readonly model: SidebarModel;
}

export function Sidebar({ model, ...frame }: SidebarProps) {
  const state = useStore(model.store);
  const tasks = useStore(model.tasks.store);
  // The project store may still hold an open project while another screen is shown. That is why
  // openId isn't passed on as it is.
  const { projects, openId } = useStore(model.projects.store);
  const { collapsed, filter } = useStore(model.layout.store);
  const onProjects = frame.route === "projects";
  // On "projects" with project "a" open, openId is "a" and listOpen is false; with none open,
  // openId is undefined and listOpen true. On any other route they are undefined and false, so the
  // rail marks neither a project nor the list.
  const rail: RailProps = {
    ...frame,
    model,
    state,
    tasks,
    projects,
    filter,
    openId: onProjects ? openId : undefined,
    listOpen: onProjects && openId === undefined,
  };
  return (
    <>
      {collapsed ? <CollapsedRail {...rail} /> : <ExpandedRail {...rail} />}
      {state.dialog && (
        <TaskDialog dialog={state.dialog} model={model} tasks={tasks} projects={projects} />
      )}
      {state.palette && (
        <CommandPalette palette={state.palette} model={model} tasks={tasks} projects={projects} />
      )}
    </>
  );
}
