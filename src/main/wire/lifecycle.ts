import { gitAtRest } from "../headless/git/git-queue.ts";
import { errorName } from "../log/error-name.ts";
import { cleanupHiddenLoose } from "../services/projects/folder-queue.ts";
import type { BusyCounts } from "../shutdown/quit-question.ts";
import type { Accounts } from "./accounts.ts";
import type { Approvals } from "./approvals.ts";
import type { Chats } from "./chats.ts";
import type { Core } from "./core.ts";
import type { Signals } from "./process-ports.ts";
import type { Projects } from "./projects.ts";
import { noTeam } from "./stand-ins.ts";

export interface Lifecycle {
  /** The background work, once the window is there. */
  startup(): Promise<void>;
  /** What would stop if the program ended now. */
  busy(): Promise<BusyCounts>;
  /** Ends everything in order, once; every caller waits for the same end. */
  shutdown(): Promise<void>;
}

export function wireLifecycle(
  { settings, log }: Core,
  areas: {
    readonly projects: Projects;
    readonly accounts: Accounts;
    readonly approvals: Approvals;
    readonly chats: Chats;
    readonly signals: Signals;
  },
): Lifecycle {
  const { accounts, setup } = areas.accounts;
  const { bridges } = areas.approvals;
  const { chat } = areas.chats;
  const { signals } = areas;
  let stopping: Promise<void> | undefined;

  async function stopAll(): Promise<void> {
    const logins = setup.stopLogins();
    accounts.shutdown();
    const closing = bridges.closeAll();
    await Promise.allSettled([chat.interruptAll(), logins, gitAtRest()]);
    // Runs that were just starting may have begun to ask meanwhile.
    await Promise.all([closing, bridges.closeAll()]);
    await settings.flush();
    await signals
      .stop()
      .catch((error) => log.warn("signals_stop_failed", { name: errorName(error) }));
  }

  return {
    async startup() {
      signals
        .start()
        .catch((error) => log.warn("signals_start_failed", { name: errorName(error) }));
      await cleanupHiddenLoose(areas.projects.projects, log);
    },
    async busy() {
      // A run that waits for the user counts as a question, not as work.
      const waiting = Array.from(bridges.waitingRuns());
      const waitingChats = waiting.filter((runId) => chat.projectOfRun(runId) !== null);
      return {
        chats: chat.activeCount() - waitingChats.length,
        teams: noTeam.activeCount(),
        approvals: bridges.pendingCount(),
      };
    },
    shutdown: () => (stopping ??= stopAll()),
  };
}
