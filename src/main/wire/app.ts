/*
 * Makes the services in the order of their needs and returns their handlers with the functions of
 * the lifecycle. Each wiring step takes the results of earlier ones as arguments; what an early
 * service needs from a later one goes through the shared `later` object, which is filled once all
 * of them exist. Moving a step up can therefore leave it without its arguments, and reading
 * `later` during wiring finds it empty.
 */
import { loadRulePack } from "../headless/agents/rule-pack.ts";
import type { IpcHandlers } from "../ipc/frame.ts";
import { swallow } from "../log/describe-error.ts";
import type { AccountsService } from "../services/accounts/accounts.ts";
import { HOME_FILE, createHomeHandlers, createHomeService } from "../services/home/home.ts";
import { wireAccounts } from "./accounts.ts";
import { wireAgents } from "./agents.ts";
import { wireApprovals } from "./approvals.ts";
import { wireChats } from "./chats.ts";
import { wireCore } from "./core.ts";
import { wireFeedback } from "./feedback.ts";
import type { Later } from "./later.ts";
import { wireLifecycle } from "./lifecycle.ts";
import type { Lifecycle } from "./lifecycle.ts";
import type { AppOptions } from "./options.ts";
import { projectHandlers, wireProjects } from "./projects.ts";
import type { Signals } from "./process-ports.ts";
import { wireRuns } from "./runs.ts";
import { noSignals } from "./stand-ins.ts";
import { wireTasks } from "./tasks.ts";

export interface WiredApp extends Lifecycle {
  /** A channel whose service does not exist is missing here, and is answered "not_implemented". */
  readonly handlers: IpcHandlers;
  /**
   * Callers see only this one method by type, though the whole service is passed.
   */
  readonly accounts: Pick<AccountsService, "refreshStale">;
  readonly signals: Signals;
}

/** The one place where services are made, once a process; they know each other only by their ports. */
export function createApp(options: AppOptions): WiredApp {
  const { log } = options;
  // Tasks, projects, agents, approvals and chats all hold this same object, so it must be filled
  // in place and never replaced.
  const later: Later = {};
  const core = wireCore(options);
  const tasks = wireTasks(core, later);
  const projects = wireProjects(core, tasks, later);
  const agents = wireAgents(core, later);
  const approvals = wireApprovals(core, projects, tasks, later);
  const pack = loadRulePack(core.inProgram("team", "rules"), log);
  const runs = wireRuns(core, agents, approvals);
  const accounts = wireAccounts(core, agents);
  const home = createHomeService({ file: core.inData(HOME_FILE), now: Date.now, log });
  // Runs on beside the rest of the wiring: the handlers may be in place before it has finished,
  // and a failure is handed to `swallow` instead of ending the start.
  home.start().catch((error) => swallow(log, "home_start_failed", error));
  const chats = wireChats(core, later, {
    tasks,
    projects,
    agents,
    accounts,
    approvals,
    runs,
    pack,
  });
  const feedback = wireFeedback(core, agents, accounts, projects);

  const signals = noSignals;

  const { logins, setup } = accounts;
  const { chat, tasksApi } = chats;
  // Writes into the object that the services already hold. `Required<Later>` makes the type check
  // fail when a field is added to `Later` but not filled here. From this line on the login lookup
  // of the agents finds its logins.
  Object.assign(later, { logins, setup, chat, tasksApi } satisfies Required<Later>);

  // Where two sets of handlers share a channel name, the one spread later answers. The lifecycle
  // comes last and gets the finished services, so it would also win over the fields above it.
  return {
    handlers: {
      ...core.settingsHandlers,
      ...projectHandlers(core, projects, tasks, chats),
      ...accounts.handlers,
      ...approvals.handlers,
      ...createHomeHandlers(home),
      ...chats.handlers,
      ...feedback.handlers,
    },
    accounts: accounts.accounts,
    signals,
    ...wireLifecycle(core, { projects, accounts, approvals, chats, signals }),
  };
}
