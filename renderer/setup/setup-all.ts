/*
 * Works through the missing items in a list that is fixed when the run starts, and writes its
 * progress into the health store for the screen to show. Each install has to end with an ok check
 * before the next one begins. The first that does not ends the run as stopped, with the item's
 * name and perhaps the hint that a page was opened for it.
 */
import type { InstallableItem, SetupCheck } from "@app/shared/ipc/setup";
import type { PageBridge } from "../foundation/page-bridge.ts";
import type { Store } from "../foundation/store.ts";
import type { HealthState, SetupAllRun } from "./health-state.ts";
import type { InstallFollower } from "./install-follower.ts";
import { isItemOk, setupAllItems } from "./setup-facts.ts";

/** Installs everything that is missing, one after the other, and stops at what won't go. */
export function setupAll(
  bridge: PageBridge,
  store: Store<HealthState>,
  installs: InstallFollower,
  install: (item: InstallableItem) => Promise<boolean>,
): () => Promise<void> {
  // Merges at the top level only, so each new setup entry replaces the one before and no old
  // "stopped" or "page" stays behind.
  const change = (part: Partial<HealthState>) => store.set((state) => ({ ...state, ...part }));

  async function installToTheEnd(item: InstallableItem): Promise<SetupCheck | undefined> {
    // Listens before the install is asked for, because the end may be told while that call still
    // runs.
    const { ended, stop } = installs.endOf(item);
    try {
      // An install that was not accepted has no end to wait for.
      return (await install(item)) ? await ended : undefined;
    } finally {
      stop();
    }
  }

  /** Whether the user installs it from a page, and the program could do no more than open that. */
  async function isFromPage(item: InstallableItem): Promise<boolean> {
    const plan = await bridge.invoke("setup.installPlan", { item });
    return plan.ok && plan.data.method === "download_page";
  }

  return async () => {
    const { checks, profiles, setup } = store.get();
    const items = setupAllItems(checks, profiles);
    // A second press during a run changes nothing.
    if (setup?.status === "running" || items.length === 0) return;
    const tell = (run: Omit<SetupAllRun, "items">) => change({ setup: { items, ...run } });
    change({ consent: undefined, errorKey: undefined, notice: undefined });
    tell({ index: 0, status: "running" });
    for (const [place, item] of items.entries()) {
      // Read anew for each item, since a check may have turned ok after the list was made. Such an
      // item is passed over without an install.
      if (isItemOk(store.get().checks, item)) continue;
      // Counts from one: of git, node and cli_claude, node is told as 2, while 0 stands for a run
      // that has just begun.
      const index = place + 1;
      tell({ index, status: "running" });
      let isDone = false;
      try {
        isDone = (await installToTheEnd(item))?.state === "ok";
      } finally {
        // There is no catch, so an error still reaches the caller, but the store no longer says
        // "running", which would block the next run.
        if (!isDone) tell({ index, status: "stopped", stopped: item });
      }
      if (!isDone) {
        // An error that is already shown explains the stop. Otherwise the plan is asked for, and
        // the stop, already told, is told again with the page.
        if (!store.get().errorKey && (await isFromPage(item)))
          tell({ index, status: "stopped", stopped: item, page: true });
        return;
      }
    }
    tell({ index: items.length, status: "done" });
  };
}
