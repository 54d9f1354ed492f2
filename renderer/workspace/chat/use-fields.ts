import { useMemo, useSyncExternalStore } from "react";
import type { Store } from "../../foundation/store.ts";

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
