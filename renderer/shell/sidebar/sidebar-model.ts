/*
 * Builds the sidebar's model from its own store and the tasks, projects and layout models of one
 * bridge. Groups of actions made from a shared context are spread into the result beside the
 * methods written here, so that callers see one object. `attach` subscribes and listens for keys,
 * and the function it returns undoes that; `load` fills the lists and then starts the history.
 * Clicks, shortcuts and palette picks end in the same few functions, which set up the models and
 * then navigate.
 */
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore } from "../../foundation/store.ts";
import { getProjectsModel } from "../../workspace/projects/projects-model.ts";
import { withMember, withoutMember } from "../../workspace/tasks/task-tree.ts";
import { getTasksModel } from "../../workspace/tasks/tasks-model.ts";
import type { Route } from "../../navigation/routes.ts";
import { getSidebarLayout, type SidebarFilter } from "./sidebar-layout.ts";
import { historyRecorder } from "./history-recorder.ts";
import { looseRemoval } from "./loose-removal.ts";
import type { PaletteResult } from "./palette-search.ts";
import type { SidebarContext } from "./sidebar-context.ts";
import { initialSidebarState, type SidebarState } from "./sidebar-state.ts";
import { taskCreation } from "./task-creation.ts";
import { taskDialogs } from "./task-dialogs.ts";

const TICK_MS = 60_000;

export interface SidebarOptions {
  readonly now?: () => number;
  /** How often the ages of rows are refreshed; 0 for never. */
  readonly tickMs?: number;
  /** Where the shortcuts are listened for. */
  readonly dom?: Document;
}

export type SidebarModel = ReturnType<typeof createSidebarModel>;

/** The user's work at the window's side: projects, their tasks, and the ways between them. */
export function createSidebarModel(
  bridge: PageBridge,
  navigate: (route: Route) => void,
  { now = Date.now, tickMs = TICK_MS, dom = document }: SidebarOptions = {},
) {
  // The first `nowMs` comes from the same clock that the interval in `attach` uses later.
  const store = createStore(initialSidebarState(now()));
  const change = (part: Partial<SidebarState>) => store.set((state) => ({ ...state, ...part }));
  const tasks = getTasksModel(bridge);
  const projects = getProjectsModel(bridge);
  const layout = getSidebarLayout(bridge);
  const context: SidebarContext = { store, change, tasks, projects, navigate, now };
  const history = historyRecorder(context);
  const creation = taskCreation(context);

  const openProjectList = () => {
    tasks.clearError(); // whoever goes on has read it
    tasks.clearComposerFocus();
    projects.open();
    navigate("projects");
  };
  const openTask = (projectId: string, taskId: string) => {
    tasks.clearError();
    // The task is chosen before the route changes, so the projects screen opens on it.
    tasks.focusTask(projectId, taskId);
    navigate("projects");
  };
  const openPalette = () => change({ palette: { query: "", active: 0 } });

  /** The shortcut that the key press is, if any. */
  function shortcutOf(event: KeyboardEvent): (() => unknown) | undefined {
    const { altKey, ctrlKey, metaKey, shiftKey } = event;
    // Makes "N" under Caps Lock the same as "n", and "ArrowLeft" the "arrowleft" looked up below.
    const key = event.key.toLowerCase();
    if (shiftKey) return undefined;
    if (altKey) {
      // Windows reports AltGr as Ctrl with Alt, so characters typed that way are left alone.
      if (ctrlKey || metaKey) return undefined;
      return { arrowleft: history.back, arrowright: history.forward }[key];
    }
    if (!ctrlKey && !metaKey) return undefined;
    if (key === "n") return creation.newTask;
    // With the palette already open the query stays as it is, but the press still counts as a
    // shortcut, so the browser's own action is held back.
    if (key === "k") return () => store.get().palette ?? openPalette();
    return undefined;
  }

  function onKeyDown(event: KeyboardEvent): void {
    // Leaves alone a press that another handler has taken and one that belongs to an input method
    // still composing a character.
    if (event.defaultPrevented || event.isComposing) return;
    const shortcut = shortcutOf(event);
    if (!shortcut) return;
    event.preventDefault();
    shortcut();
  }

  return {
    store,
    tasks,
    projects,
    layout,

    async load(): Promise<void> {
      await Promise.all([projects.load(), tasks.load()]);
      // Waits for both lists, and the history begins last, from a loaded state.
      await tasks.listLoose();
      history.start();
    },
    attach(): () => void {
      const offs = [
        tasks.attach(),
        tasks.store.subscribe(history.record),
        projects.store.subscribe(history.record),
      ];
      // With `tickMs` 0 the timer stays undefined, which `clearInterval` accepts.
      const timer = tickMs > 0 ? setInterval(() => change({ nowMs: now() }), tickMs) : undefined;
      dom.addEventListener("keydown", onKeyDown);
      return () => {
        for (const off of offs) off();
        clearInterval(timer);
        dom.removeEventListener("keydown", onKeyDown);
      };
    },

    ...creation,
    ...taskDialogs(bridge, context),
    ...looseRemoval(context),
    back: history.back,
    forward: history.forward,

    openTask,
    openProjectList,
    toggleProject: tasks.toggleExpanded,
    toggleCollapsed: layout.toggleCollapsed,
    toggleSeeAll(key: string): void {
      const { seeAll } = store.get();
      change({ seeAll: seeAll.has(key) ? withoutMember(seeAll, key) : withMember(seeAll, key) });
    },
    setMenu: (menu?: string) => change({ menu }),
    setFilterOpen: (filterOpen: boolean) => change({ filterOpen }),
    setFilter(filter: SidebarFilter): void {
      layout.setFilter(filter);
      change({ filterOpen: false });
    },

    openPalette,
    closePalette: () => change({ palette: undefined }),
    setQuery(query: string): void {
      // Typing that arrives after the palette has closed must not open it again. A new query
      // brings other results, so the mark returns to the first.
      if (store.get().palette) change({ palette: { query, active: 0 } });
    },
    moveActive(delta: number, count: number): void {
      const { palette } = store.get();
      if (!palette || count <= 0) return;
      const last = count - 1;
      // The list may have shrunk since the last move, so the old mark is brought into range before
      // the step: 7 with 3 results and a delta of -1 gives 2, then 1. The ends do not wrap: from 2
      // one more step down stays at 2.
      const active = Math.min(palette.active, last) + delta;
      change({ palette: { ...palette, active: Math.max(0, Math.min(active, last)) } });
    },
    pick(result?: PaletteResult): void {
      // Confirming with no result leaves the palette open, so the query can be changed.
      if (!result) return;
      change({ palette: undefined });
      if (result.kind === "task") openTask(result.projectId, result.taskId);
      else openProjectList();
    },
  };
}
