import type { SidebarContext } from "./sidebar-context.ts";

/** Takes a quick task off the list, after a question on its row. */
export function looseRemoval({ store, change, projects }: SidebarContext) {
  return {
    askRemoveLoose: (projectId: string) => change({ menu: undefined, looseRemove: { projectId } }),
    cancelRemoveLoose(): void {
      if (!store.get().looseRemove?.pending) change({ looseRemove: undefined });
    },
    async confirmRemoveLoose(): Promise<void> {
      const { looseRemove } = store.get();
      if (!looseRemove || looseRemove.pending) return;
      const { projectId } = looseRemove;
      change({ looseRemove: { projectId, pending: true } });
      const errorKey = await projects.remove(projectId).catch(() => "errors.unknown");
      // The question may stand on another row by now.
      const stillHere = store.get().looseRemove?.projectId === projectId;
      if (errorKey) {
        if (stillHere || !store.get().looseRemove) change({ looseRemove: { projectId, errorKey } });
      } else if (stillHere) change({ looseRemove: undefined });
    },
  };
}
