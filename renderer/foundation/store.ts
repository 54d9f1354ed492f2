import { useMemo, useSyncExternalStore } from "react";

/** One observable value. It is replaced, never edited: views re-render when its identity changes. */
export interface Store<T> {
  readonly get: () => T;
  readonly set: (next: T | ((current: T) => T)) => void;
  readonly subscribe: (listener: () => void) => () => void;
}

export function createStore<T>(initial: T): Store<T> {
  let value = initial;
  const listeners = new Set<() => void>();
  return {
    get: () => value,
    set(next) {
      value = typeof next === "function" ? (next as (current: T) => T)(value) : next;
      for (const listener of Array.from(listeners)) listener();
    },
    subscribe(listener) {
      const own = () => listener(); // the same function may subscribe twice
      listeners.add(own);
      return () => void listeners.delete(own);
    },
  };
}

export function useStore<T>(store: Store<T>): T {
  return useSyncExternalStore(store.subscribe, store.get);
}

/**
 * The store's value, read anew only when one of the named fields has changed: a working AI changes
 * a chat hundreds of times a second, and most of its view has nothing to do with it.
 */
export function useFields<T extends object, K extends keyof T>(
  store: Store<T>,
  ...fields: readonly K[]
): Pick<T, K> {
  const read = useMemo(() => {
    let seen = store.get();
    return () => {
      const now = store.get();
      if (now !== seen && fields.some((field) => now[field] !== seen[field])) seen = now;
      return seen;
    };
    // The names are written in the calling view and never change.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [store]);
  return useSyncExternalStore(store.subscribe, read);
}

/** One thing told by the store's value. It has to be the same object as long as it says the same. */
export const useDerived = <T, R>(store: Store<T>, derive: (value: T) => R): R =>
  useSyncExternalStore(store.subscribe, () => derive(store.get()));
