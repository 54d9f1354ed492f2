/*
 * Turns events from the bridge into navigation. An approvalFocus event first picks the screen and
 * goes there, then tries to put the focus on the request. The same listener hands the run of a
 * started team to the tasks model, and a settings request from the approvals model opens the
 * settings.
 */
import type { PageBridge } from "../foundation/page-bridge.ts";
import { go } from "../navigation/go.ts";
import { getTasksModel } from "./tasks/tasks-model.ts";
import { getApprovals } from "./approvals/approvals-model.ts";
import { focusApprovalOfRun } from "./approvals/run-focus.ts";

/** The later tries are for a screen that has yet to draw the panel. */
const APPROVAL_FOCUS_RETRY_MS = [0, 120, 400];

/** Leads from a request's notice on the desktop to the request. Answers how to stop. */
export function routeApprovalFocus(bridge: PageBridge): () => void {
  const approvals = getApprovals(bridge);
  const tasks = getTasksModel(bridge);
  let tries: ReturnType<typeof setTimeout>[] = [];

  function focusSoon(runId: string): void {
    // Asked again at each try, so a request that is settled in the meantime no longer draws the
    // focus.
    const isPending = () => approvals.store.get().items.some((item) => item.runId === runId);
    // A newer event drops the tries still open for the older one, or two runs would compete for
    // the focus.
    tries.forEach(clearTimeout);
    tries = APPROVAL_FOCUS_RETRY_MS.map((ms) =>
      setTimeout(() => isPending() && focusApprovalOfRun(runId), ms),
    );
  }

  const offs = [
    bridge.onEvent(({ event }) => {
      if (event.kind === "chat" && event.taskId !== undefined) {
        const { notice, projectId, taskId } = event;
        if (notice.type === "teamStarted") tasks.trackRun(notice.teamRunId, projectId, taskId);
      }
      if (event.kind !== "approvalFocus") return;
      go({ to: tasks.focusRun(event.runId) ? "projects" : approvals.routeOf(event.runId) });
      focusSoon(event.runId);
    }),
    approvals.onSettingsRequest(() => go({ to: "settings", section: "general", reveal: "preset" })),
  ];
  // The timers go too, or a try could still move the focus up to 400 ms after the listeners are
  // gone.
  return () => {
    offs.forEach((off) => off());
    tries.forEach(clearTimeout);
  };
}
