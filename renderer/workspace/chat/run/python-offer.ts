import type { AppEvent, ChatRunEvent } from "@app/shared/ipc/events";
import { createPythonFailureTracker } from "@app/shared/runs/python-failure";
import type { ChatCore } from "../chat-core.ts";

export type PythonOffer = ReturnType<typeof createPythonOffer>;

/** Offers Python when a run's Python command failed and the computer has none. */
export function createPythonOffer({ bridge, transcript }: ChatCore) {
  const trackers = new Map<string, ReturnType<typeof createPythonFailureTracker>>();
  /** Runs that are being checked, or have their card. */
  const offered = new Set<string>();

  async function check(runId: string): Promise<void> {
    if (offered.has(runId)) return;
    offered.add(runId);
    const answer = await bridge.invoke("setup.checkItem", { item: "python" });
    if (answer.ok && answer.data.check.state !== "ok")
      transcript.add({ kind: "pythonInstall", runId });
    else offered.delete(runId);
  }

  return {
    watch({ runId, event }: ChatRunEvent): void {
      let tracker = trackers.get(runId);
      if (!tracker) trackers.set(runId, (tracker = createPythonFailureTracker()));
      if (tracker.observe(event)) void check(runId);
      if (event.type === "run_finished") trackers.delete(runId);
    },
    /** Once Python is there, nobody has to be asked. */
    follow(event: AppEvent): void {
      if (event.kind !== "setup" || event.item !== "python") return;
      if (event.phase === "finished" && event.check?.state === "ok" && offered.size > 0)
        transcript.rewrite((cards) => cards.filter(({ kind }) => kind !== "pythonInstall"));
    },
  };
}
