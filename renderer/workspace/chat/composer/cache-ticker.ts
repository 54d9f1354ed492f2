import type { ScreenModel } from "../../../foundation/model.ts";
import { createStore } from "../../../foundation/store.ts";

const CACHE_TICK_MS = 1_000;

export interface PageClock {
  readonly now: () => number;
  /** Calls back every so many milliseconds; answers how to stop. */
  readonly every: (ms: number, tick: () => void) => () => void;
  /** Whether somebody can be looking. */
  readonly watched: () => boolean;
  /** Calls back when that may have changed; answers how to stop. */
  readonly onWatched: (listener: () => void) => () => void;
}

export const PAGE_CLOCK: PageClock = {
  now: Date.now,
  every(ms, tick) {
    const timer = setInterval(tick, ms);
    return () => clearInterval(timer);
  },
  watched: () => document.visibilityState === "visible" && document.hasFocus(),
  onWatched(listener) {
    const stop = new AbortController();
    const { signal } = stop;
    document.addEventListener("visibilitychange", listener, { signal });
    window.addEventListener("focus", listener, { signal });
    window.addEventListener("blur", listener, { signal });
    return () => stop.abort();
  },
};

/** Counts down to the end of a cache; it rests when nothing can change or nobody looks. */
export function createCacheTicker(
  end: number | undefined,
  clock: PageClock = PAGE_CLOCK,
): ScreenModel<{ readonly now: number }> {
  const store = createStore({ now: clock.now() });
  let stop: (() => void) | undefined;

  const rest = () => {
    stop?.();
    stop = undefined;
  };
  function check(): void {
    const now = clock.now();
    store.set({ now });
    if (end === undefined || now >= end || !clock.watched()) rest();
    else stop ??= clock.every(CACHE_TICK_MS, check);
  }

  return {
    store,
    load: async () => {},
    attach() {
      const off = clock.onWatched(check);
      check();
      return () => {
        off();
        rest();
      };
    },
  };
}
