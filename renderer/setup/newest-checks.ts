import type { InstallableItem, SetupCheck, SetupItem } from "@app/shared/ipc/setup";
import { AI_PROVIDERS, CLI_ITEM_OF, LOGIN_ITEM_OF } from "../accounts/profile-facts.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import type { Store } from "../foundation/store.ts";
import type { HealthState } from "./health-state.ts";
import { freshCheck } from "./install-watchdog.ts";
import { isInstallable, isItemOk } from "./setup-facts.ts";

/** Keeps of every item the check that is the newest, in whatever order the answers arrive. */
export function newestChecks(bridge: PageBridge, store: Store<HealthState>) {
  /** How often an item's check has changed: an answer asked for before that is out of date. */
  const versions = new Map<SetupItem, number>();
  /** Ended without success, perhaps because the user installs from a page: looked at on their return. */
  const unfinished = new Set<InstallableItem>();

  const versionOf = (item: SetupItem) => versions.get(item) ?? 0;
  const raise = (item: SetupItem) => versions.set(item, versionOf(item) + 1);

  function take(check: SetupCheck): void {
    const { item, state } = check;
    const wasThere = isItemOk(store.get().checks, item);
    raise(item);
    store.set((state) => ({
      ...state,
      checks: state.checks.map((other) => (other.item === item ? check : other)),
    }));
    if (state !== "ok") return;
    if (isInstallable(item)) unfinished.delete(item);
    // Without its tool nobody could tell whether an AI is signed in.
    const provider = AI_PROVIDERS.find((each) => CLI_ITEM_OF[each] === item);
    if (provider && !wasThere) void look(LOGIN_ITEM_OF[provider]);
  }

  /** Looks at an item again; what has changed meanwhile is newer. */
  async function look(item: SetupItem): Promise<void> {
    raise(item);
    const asked = versionOf(item);
    const check = await freshCheck(bridge, item);
    if (check && versionOf(item) === asked) take(check);
  }

  return {
    take,

    /** Puts a whole check in place, except where something newer came since it was asked for. */
    takeAll(): (checks: readonly SetupCheck[]) => readonly SetupCheck[] {
      const asked = new Map(versions);
      return (checks) => {
        const known = store.get().checks;
        const newest = checks.map((check) =>
          versionOf(check.item) === (asked.get(check.item) ?? 0)
            ? check
            : (known.find(({ item }) => item === check.item) ?? check),
        );
        for (const { item } of checks) raise(item);
        return newest;
      };
    },

    lookOnReturn: (item: InstallableItem) => void unfinished.add(item),
    /** The user is back at the window. */
    async lookAtUnfinished(): Promise<void> {
      await Promise.all(Array.from(unfinished, look));
    },
  };
}
