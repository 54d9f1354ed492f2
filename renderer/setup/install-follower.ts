/*
 * Follows installs and sign-ins through their setup events and keeps `running`, `stalled` and the
 * checks in the health store in step. A start with an attempt arms a watchdog, and an end disarms
 * it; if the watchdog fires first, the item is checked afresh and leaves `running` either way. The
 * maps of attempts and timers and the set of waiters are shared by all these paths. `endOf` builds
 * on them to let a caller wait for one install, whichever path ends it.
 */
import type { SetupEvent } from "@app/shared/ipc/events";
import type { InstallableItem, SetupCheck, SetupItem } from "@app/shared/ipc/setup";
import type { PageBridge } from "../foundation/page-bridge.ts";
import type { Store } from "../foundation/store.ts";
import type { HealthState } from "./health-state.ts";
import { freshCheck, INSTALL_WATCHDOG_MS } from "./install-watchdog.ts";
import { newestChecks } from "./newest-checks.ts";
import { isInstallable } from "./setup-facts.ts";

export interface Timers {
  readonly set: (run: () => void, ms: number) => unknown;
  /**
   * Has to accept undefined, because `disarm` also clears items that have no timer.
   */
  readonly clear: (timer: unknown) => void;
}

export const PAGE_TIMERS: Timers = {
  set: (run, ms) => setTimeout(run, ms),
  clear: (timer) => clearTimeout(timer as number | undefined),
};

/** The end of one install: its last check, when there is a good one to tell. */
interface InstallEnd {
  readonly ended: Promise<SetupCheck | undefined>;
  /**
   * Removes the listener and the waiter. It does not settle `ended`, so it belongs after the wait.
   */
  readonly stop: () => void;
}

const without = <T>(items: readonly T[], item: unknown): readonly T[] =>
  items.filter((other) => other !== item);

export type InstallFollower = ReturnType<typeof createInstallFollower>;

/** Keeps the checks true while installs and sign-ins run, whatever arrives late or never. */
export function createInstallFollower(
  bridge: PageBridge,
  store: Store<HealthState>,
  timers: Timers,
) {
  const change = (part: Partial<HealthState>) => store.set((state) => ({ ...state, ...part }));
  const known = newestChecks(bridge, store);
  const { take } = known;
  // The attempt being followed for each item. It outlives the watchdog, so a late end can still be
  // matched.
  const watched = new Map<SetupItem, string>();
  const watchdogs = new Map<SetupItem, unknown>();
  const waiters = new Set<(item: InstallableItem, check?: SetupCheck) => void>();

  function disarm(item: SetupItem): void {
    timers.clear(watchdogs.get(item));
    watchdogs.delete(item);
  }

  // With attempt "b" followed, a "finished" of attempt "a" is stale. A start never is, as it is
  // what brings a new attempt, and neither is an event without an attempt.
  const isStale = ({ item, phase, attempt }: SetupEvent): boolean =>
    phase !== "started" &&
    isInstallable(item) &&
    attempt !== undefined &&
    watched.has(item) &&
    watched.get(item) !== attempt;

  async function lookAgain(item: InstallableItem, attempt: string): Promise<void> {
    watchdogs.delete(item);
    const check = await freshCheck(bridge, item);
    // During the check the install may have ended or begun anew; its result then no longer counts.
    if (watched.get(item) !== attempt) return;
    const good = check?.state === "ok" ? check : undefined;
    if (good) take(good);
    const { running, stalled } = store.get();
    const others = without(stalled, item);
    change({ running: without(running, item), stalled: good ? others : [...others, item] });
    for (const tell of Array.from(waiters)) tell(item, good);
  }

  function start(item: SetupItem, attempt: string | undefined): void {
    const { running, stalled } = store.get();
    // Removed and added again, so a repeated start makes no duplicate: [a, b] becomes [b, a] when
    // a starts.
    change({ running: [...without(running, item), item], stalled: without(stalled, item) });
    // The same start heard twice keeps its first watchdog instead of beginning the wait again.
    // Sign-ins get none.
    if (!isInstallable(item) || attempt === undefined || watched.get(item) === attempt) return;
    disarm(item);
    watched.set(item, attempt);
    watchdogs.set(
      item,
      timers.set(() => void lookAgain(item, attempt), INSTALL_WATCHDOG_MS),
    );
  }

  function end(item: SetupItem): void {
    disarm(item);
    watched.delete(item);
    const { running, stalled } = store.get();
    change({ running: without(running, item), stalled: without(stalled, item) });
  }

  /** May hear an event twice, and is none the wiser. */
  function apply(event: SetupEvent): void {
    const { item, phase, attempt, check } = event;
    if (isStale(event)) {
      // The check is still news about the computer, but the newer attempt goes on running.
      if (check) take(check);
      return;
    }
    if (phase === "started") return start(item, attempt);
    end(item);
    if (check) take(check);
    if (isInstallable(item) && phase === "finished" && check?.state !== "ok")
      known.lookOnReturn(item);
    // Read after the event's own check was taken, so the failure advice is added to the latest
    // one.
    const python = store.get().checks.find((other) => other.item === "python");
    if (phase === "failed" && item === "python" && python)
      take({ ...python, fixKey: "setup.fix.python.install_failed" });
  }

  return {
    apply,
    takeAll: known.takeAll,
    onReturn: known.lookAtUnfinished,

    /** For an install that turned out not to run. */
    giveUp(item: InstallableItem): void {
      end(item);
      for (const tell of Array.from(waiters)) tell(item);
    },

    /** To be asked for before the install is: a quick one ends before its start is answered. */
    endOf(item: InstallableItem): InstallEnd {
      // Replaced before `endOf` returns, because a promise runs its executor at once.
      let stop = () => {};
      const ended = new Promise<SetupCheck | undefined>((resolve) => {
        const stopListening = bridge.onEvent(({ event }) => {
          if (event.kind !== "setup") return;
          // Decided before `apply`, which forgets the attempt at an end; asked afterwards,
          // `isStale` could no longer tell an old attempt.
          const ends = event.item === item && event.phase !== "started" && !isStale(event);
          apply(event); // the screen may be gone meanwhile, and nobody else listen
          if (ends) resolve(event.phase === "finished" ? event.check : undefined);
        });
        const waiter = (stalled: InstallableItem, check?: SetupCheck) => {
          if (stalled === item) resolve(check);
        };
        waiters.add(waiter);
        stop = () => {
          stopListening();
          waiters.delete(waiter);
        };
      });
      return { ended, stop };
    },
  };
}
