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
