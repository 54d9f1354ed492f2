/*
 * Keeps the team runs of one project for the page, and which of them is current. Answers from the
 * main process and events alike pass through `apply`, which drops outdated views and writes the
 * rest to the store. A message to the planner changes no run by itself: after it is accepted, the
 * run's status is fetched and applied the same way.
 */
import { TEAM_PLAN_MESSAGE_MAX } from "@app/shared/ipc/team";
import type { TeamRunView } from "@app/shared/ipc/team";
import { ipcErrorKey } from "../../foundation/ipc-error-key.ts";
import { attachOnce, modelFor } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore } from "../../foundation/store.ts";
import { getApprovals } from "../approvals/approvals-model.ts";

export interface TeamState {
  /** The latest view of every team run of the project that was seen. */
  readonly runs: ReadonlyMap<string, TeamRunView>;
  /** The current one. */
  readonly run?: TeamRunView;
  /**
   * Why the last message to the planner was refused; one that goes through clears it.
   */
  readonly errorKey?: string;
}

export type TeamModel = ReturnType<typeof createTeamModel>;

/** The team runs of one project. The main process drives them; the page shows them. */
export const getTeamModel = (bridge: PageBridge, projectId: string): TeamModel =>
  modelFor(bridge, `team:${projectId}`, () => createTeamModel(bridge, projectId));

function createTeamModel(bridge: PageBridge, projectId: string) {
  const store = createStore<TeamState>({ runs: new Map() });
  const change = (part: Partial<TeamState>) => store.set((state) => ({ ...state, ...part }));
  // Shared by all runs of the project, so only one message is on its way at a time.
  let sending = false;

  function apply(view: TeamRunView): void {
    const { runs, run } = store.get();
    // With revision 5 known, a view with 4 is dropped and another 5 is taken. A missing revision
    // counts as 0.
    const known = runs.get(view.runId);
    // Answers and events overtake each other; the revision tells which is newer.
    if (known && (known.rev ?? 0) > (view.rev ?? 0)) return;
    if (view.stopped || view.state === "stopped") getApprovals(bridge).dropRun(view.runId);
    // A run not seen before becomes the current one. If "r1" is known and "r2" arrives, "r2" takes
    // over, and later news of "r1" only updates the map.
    const isCurrent = !known || !run || run.runId === view.runId;
    change({ runs: new Map(runs).set(view.runId, view), ...(isCurrent && { run: view }) });
  }

  async function track(runId: string): Promise<void> {
    // A failed request leaves the state as it was and shows no error.
    const answer = await bridge.invoke("team.status", { runId });
    if (answer.ok) apply(answer.data.run);
  }

  return {
    store,
    async load(): Promise<void> {
      // An event may have brought a run already; then there is nothing to ask.
      if (store.get().run) return;
      const answer = await bridge.invoke("team.current", { projectId });
      if (answer.ok && answer.data.run) apply(answer.data.run);
    },
    attach: attachOnce(() =>
      bridge.onEvent(({ event }) => {
        // The bridge also reports the runs of other projects.
        if (event.kind === "team" && event.run.projectId === projectId) apply(event.run);
      }),
    ),
    track,
    /** An answer to the planner's question, or a wish for its plan. Answers whether it went. */
    async planMessage(text: string, runId = store.get().run?.runId): Promise<boolean> {
      const run = runId === undefined ? undefined : store.get().runs.get(runId);
      const message = text.trim();
      const waits = run?.phase === "waiting_answer" || run?.phase === "waiting_plan_approval";
      // These cases are turned down without an `errorKey`: an unknown run, one that waits for no
      // message, blank text, or a message still on its way.
      if (!run || !waits || message === "" || sending) return false;
      if (message.length > TEAM_PLAN_MESSAGE_MAX) {
        change({ errorKey: "ui.team.plan.tooLong" });
        return false;
      }
      // Set before the wait, so that a second call made meanwhile is turned down.
      sending = true;
      try {
        const answer = await bridge.invoke("team.planMessage", { runId: run.runId, text: message });
        change({ errorKey: answer.ok ? undefined : ipcErrorKey(answer.error) });
        // Not awaited: the caller learns that the message went without waiting for the new status.
        if (answer.ok) void track(run.runId);
        return answer.ok;
      } finally {
        // Reset even if the call throws, or no further message could be sent.
        sending = false;
      }
    },
  };
}
