import { useEffect, useMemo, type DependencyList } from "react";
import type { PageBridge } from "./page-bridge.ts";
import type { Store } from "./store.ts";

/** What stands behind a screen: its state, and the actions that change it. */
export interface ScreenModel<S = unknown> {
  readonly store: Store<S>;
  /** Fetches what the screen shows. Nobody awaits it: failures end in the store. */
  readonly load: () => Promise<void>;
  /** Listens to the bridge's events; answers how to stop. */
  readonly attach: () => () => void;
}

type Mountable = Pick<ScreenModel, "load" | "attach">;

/** Mounts a model for as long as the view stands. Every mount loads afresh. */
export function useModel<M extends Mountable>(factory: () => M, deps: DependencyList): M {
  // The caller names what the factory depends on, as with `useMemo`.
  // oxlint-disable-next-line react/exhaustive-deps, react/use-memo
  const model = useMemo(factory, deps);
  useEffect(() => {
    void model.load();
    return model.attach();
  }, [model]);
  return model;
}

const models = new WeakMap<PageBridge, Map<string, unknown>>();

/** The one model of this bridge under this key. It is made on first use and lives as long as the page. */
export function modelFor<M>(bridge: PageBridge, key: string, factory: () => M): M {
  let known = models.get(bridge);
  if (!known) models.set(bridge, (known = new Map()));
  if (!known.has(key)) known.set(key, factory());
  return known.get(key) as M;
}

/** An `attach` for models whose events matter while their screen is hidden: it listens once, for good. */
export function attachOnce(body: () => unknown): () => () => void {
  let attached = false;
  return () => {
    if (!attached) {
      attached = true;
      body();
    }
    return () => {};
  };
}
