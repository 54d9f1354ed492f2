/*
 * Keeps whether the sidebar is collapsed and which filter it uses, in a store shared through the
 * page's bridge. Writers go through the setters, which merge a part into a new state object;
 * readers follow the store.
 */
import { modelFor } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore, type Store } from "../../foundation/store.ts";

/** Which tasks the sidebar lists. */
export const SIDEBAR_FILTERS = ["all", "running", "needsUser"] as const;

/**
 * Taken from the array, so a value added there joins the type and the heading's options together.
 * It then needs a text under "ui.sidebar.filter." as well.
 */
export type SidebarFilter = (typeof SIDEBAR_FILTERS)[number];

export interface SidebarLayoutState {
  readonly collapsed: boolean;
  readonly filter: SidebarFilter;
}

export interface SidebarLayout {
  readonly store: Store<SidebarLayoutState>;
  readonly setCollapsed: (collapsed: boolean) => void;
  readonly toggleCollapsed: () => void;
  readonly setFilter: (filter: SidebarFilter) => void;
}

export const railWidthPx = (collapsed: boolean): number => (collapsed ? 56 : 280);

/** One for the page: the rail, the drag strip and the preview's place follow it together. */
export function getSidebarLayout(bridge: PageBridge): SidebarLayout {
  return modelFor(bridge, "sidebar:layout", () => {
    const store = createStore<SidebarLayoutState>({ collapsed: false, filter: "all" });
    const change = (part: Partial<SidebarLayoutState>) => store.set((s) => ({ ...s, ...part }));
    return {
      store,
      setCollapsed(collapsed) {
        // Setting the value that is already there leaves the store untouched, so its subscribers
        // are not woken for nothing.
        if (collapsed !== store.get().collapsed) change({ collapsed });
      },
      toggleCollapsed: () => change({ collapsed: !store.get().collapsed }),
      setFilter(filter) {
        if (filter !== store.get().filter) change({ filter });
      },
    };
  });
}
