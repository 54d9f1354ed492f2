import type { ApprovalAnswerExtra, ApprovalBridge } from "./bridge.ts";

/** The bridges of all running runs: an answer finds the one that asked. */
export interface ApprovalRegistry {
  add(bridge: ApprovalBridge): void;
  remove(bridge: ApprovalBridge): void;
  /** False when no run waits for this answer any more. */
  answer(requestId: string, allow: boolean, extra?: ApprovalAnswerExtra): Promise<boolean>;
  /** For a page that was loaded anew: without this, its runs would wait for nobody. */
  announcePending(): void;
}

export function createApprovalRegistry(): ApprovalRegistry {
  const bridges = new Set<ApprovalBridge>();
  return {
    add: (bridge) => void bridges.add(bridge),
    remove: (bridge) => void bridges.delete(bridge),
    async answer(requestId, allow, extra) {
      for (const bridge of Array.from(bridges))
        if (await bridge.answer(requestId, allow, extra)) return true;
      return false;
    },
    announcePending() {
      for (const bridge of bridges) bridge.announcePending();
    },
  };
}

/** Where the runs at work ask for permission, each with the run that it serves. */
export interface LiveBridges extends ApprovalRegistry {
  /** Says which run a new bridge serves. */
  assign(bridge: ApprovalBridge, runId: string): ApprovalBridge;
  /** How many requests wait for the user. */
  pendingCount(): number;
  /** The runs that wait for the user. */
  waitingRuns(): ReadonlySet<string>;
  /** Declines what waits; never fails. */
  closeAll(): Promise<void>;
}

export function createLiveBridges(): LiveBridges {
  const registry = createApprovalRegistry();
  const live = new Set<ApprovalBridge>();
  const runs = new WeakMap<ApprovalBridge, string>();
  return {
    ...registry,
    assign(bridge, runId) {
      runs.set(bridge, runId);
      return bridge;
    },
    add(bridge) {
      live.add(bridge);
      registry.add(bridge);
    },
    remove(bridge) {
      live.delete(bridge);
      registry.remove(bridge);
    },
    pendingCount: () => Array.from(live).reduce((sum, each) => sum + each.pending().length, 0),
    waitingRuns: () =>
      new Set(
        Array.from(live)
          .filter((bridge) => bridge.pending().length > 0)
          .flatMap((bridge) => runs.get(bridge) ?? []),
      ),
    async closeAll() {
      await Promise.allSettled(Array.from(live, (bridge) => bridge.close()));
    },
  };
}
