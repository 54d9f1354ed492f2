/*
 * Picks one view among those registered for an approvals model to be the owner while a request
 * waits. Views report whether they wait, and each report or removal runs the choice again. The
 * owner keeps its place as long as it still waits.
 */
import { createStore, type Store } from "../../foundation/store.ts";
import type { ApprovalsModel } from "./approvals-model.ts";

export interface FocusRegistration {
  readonly setWaiting: (waiting: boolean) => void;
  readonly remove: () => void;
}

export interface FocusOwners {
  /** The one view that says that a request waits out of sight. */
  readonly store: Store<{ readonly owner?: string }>;
  readonly register: (viewId: string) => FocusRegistration;
}

const owners = new WeakMap<ApprovalsModel, FocusOwners>();

export function approvalFocusOwners(approvals: ApprovalsModel): FocusOwners {
  let known = owners.get(approvals);
  if (!known) owners.set(approvals, (known = createFocusOwners()));
  return known;
}

function createFocusOwners(): FocusOwners {
  const store: FocusOwners["store"] = createStore({});
  /** In the order in which they came. */
  const waiting = new Map<string, boolean>();

  function choose(): void {
    const { owner } = store.get();
    if (owner !== undefined && waiting.get(owner)) return;
    // A Map keeps insertion order, and setting a known key does not move it. With A and B
    // registered and B the owner, A starting to wait changes nothing; once B stops, A takes over.
    const next = [...waiting].find(([, waits]) => waits)?.[0];
    if (next !== owner) store.set(next === undefined ? {} : { owner: next });
  }

  return {
    store,
    register(viewId) {
      waiting.set(viewId, false);
      return {
        setWaiting(waits) {
          // A late call from a removed view must not enter it again.
          if (waiting.has(viewId)) waiting.set(viewId, waits);
          choose();
        },
        remove() {
          waiting.delete(viewId);
          choose();
        },
      };
    },
  };
}
