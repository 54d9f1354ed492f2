import type { ApprovalBridge } from "../approval/bridge.ts";
import { createApprovalRegistry } from "../approval/live-bridges.ts";
import type { ApprovalRegistry } from "../approval/live-bridges.ts";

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
