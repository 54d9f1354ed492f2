import { PROVIDERS } from "@app/shared/runs/run-events";
import type { ProviderId } from "@app/shared/runs/run-events";
import { loadRulePack } from "../headless/agents/rule-pack.ts";
import type { IpcHandlers } from "../ipc/frame.ts";
import { swallow } from "../log/describe-error.ts";
import type { AccountsService } from "../services/accounts/accounts.ts";
import { createFeedbackHandlers, createFeedbackService } from "../services/feedback/feedback.ts";
import { createHomeHandlers, createHomeService } from "../services/home/home.ts";
import { HOME_FILE } from "../services/home/home-state.ts";
import { cleanupHiddenLoose } from "../services/projects/folder-queue.ts";
import type { BusyCounts } from "../shutdown/quit-question.ts";
import { wireAccounts } from "./accounts.ts";
import { wireAgents } from "./agents.ts";
import { wireApprovals } from "./approvals.ts";
import { wireChats } from "./chats.ts";
import { wireCore } from "./core.ts";
import type { Later } from "./later.ts";
import type { AppOptions } from "./options.ts";
import { projectHandlers, wireProjects } from "./projects.ts";
import { wireRuns } from "./runs.ts";

export interface WiredApp {
  readonly handlers: IpcHandlers;
  readonly accounts: Pick<AccountsService, "refreshStale">;
  /** The background work, once the window is there. */
  startup(): Promise<void>;
  /** What would stop if the program ended now. */
  busy(): Promise<BusyCounts>;
  /** Ends everything in order, once; every caller waits for the same end. */
  shutdown(): Promise<void>;
}

/** The one place where services are made, once a process; they know each other only by their ports. */
export function createApp(options: AppOptions): WiredApp {
  const { brand, build, desktop, log } = options;
  const later: Later = {};
  const core = wireCore(options);
  const projects = wireProjects(core, later);
  const agents = wireAgents(core, later);
  const approvals = wireApprovals(core, projects, later);
  const pack = loadRulePack(core.inProgram("team", "rules"), log);
  const runs = wireRuns(core, agents, approvals);
  const accounts = wireAccounts(core, agents);
  const home = createHomeService({ file: core.inData(HOME_FILE), now: Date.now, log });
  home.start().catch((error) => swallow(log, "home_start_failed", error));
  const chats = wireChats(core, { projects, agents, accounts, approvals, runs, pack });
  const feedback = createFeedbackService({
    app: () => build,
    windowsVersion: () => desktop.systemVersion(),
    setupResults: () => accounts.setup.installResults(),
    async cliVersions() {
      const versionOf = (id: ProviderId) => agents.adapters[id].version().catch(() => null);
      const versions = PROVIDERS.map(async (id) => [id, await versionOf(id)] as const);
      return Object.fromEntries(await Promise.all(versions)) as Record<ProviderId, string | null>;
    },
    getProject: (id) => projects.projects.get(id),
    clipboard: { writeText: (text) => desktop.writeClipboard(text) },
    testerGroup: () => brand.support.testerGroup,
    openExternal: (url) => desktop.openExternal(url),
    log,
  });

  const { chat, store: tasks, history } = chats;
  const { logins, setup } = accounts;
  Object.assign(later, { logins, setup, tasks, history, chat } satisfies Required<Later>);

  const handlers: IpcHandlers = {
    ...core.settingsHandlers,
    ...projectHandlers(core, projects, tasks, later),
    ...accounts.handlers,
    ...approvals.handlers,
    ...chats.handlers,
    ...createHomeHandlers(home),
    ...createFeedbackHandlers(feedback),
  };

  const { bridges } = approvals;
  async function stopAll(): Promise<void> {
    const logins = setup.stopLogins();
    accounts.accounts.shutdown();
    const closing = bridges.closeAll();
    await Promise.allSettled([chat.interruptAll(), logins]);
    // Runs that were just starting may have opened bridges meanwhile.
    await Promise.all([closing, bridges.closeAll()]);
    await core.settings.flush();
  }
  let stopping: Promise<void> | undefined;
  return {
    handlers,
    accounts: accounts.accounts,
    startup: () => cleanupHiddenLoose(projects.projects, log),
    async busy() {
      const waiting = Array.from(bridges.waitingRuns());
      const waitingChats = waiting.filter((runId) => chat.projectOfRun(runId) !== null);
      return {
        chats: chat.activeCount() - waitingChats.length,
        teams: 0,
        approvals: bridges.pendingCount(),
      };
    },
    shutdown: () => (stopping ??= stopAll()),
  };
}
