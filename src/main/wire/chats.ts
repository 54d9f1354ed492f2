import { ruleBlockTag, teamBlockTag } from "@app/core/prompt/block-tags";
import { productGuideNote } from "@app/core/prompt/guide-note";
import { chatRunNote } from "@app/core/prompt/lead-note";
import { rulesBlock } from "@app/core/rules/rule-pack";
import type { RulePack } from "@app/core/rules/rule-pack";
import type { Handlers } from "@app/shared/ipc/channels";
import { createRunModes } from "../headless/agents/run-modes.ts";
import { errorName } from "../log/error-name.ts";
import { startRun } from "../headless/agents/start-run.ts";
import type { RunnerDeps } from "../headless/agents/start-run.ts";
import { createChatGit } from "../headless/git/chat-git.ts";
import { usable } from "../services/accounts/profile-views.ts";
import { quotaBlocks } from "../services/chat/account-marks.ts";
import { createChat } from "../services/chat/chat.ts";
import { createTasksApi } from "../services/tasks/tasks-api.ts";
import type { Accounts } from "./accounts.ts";
import type { Agents } from "./agents.ts";
import type { Approvals } from "./approvals.ts";
import type { Core } from "./core.ts";
import type { Later } from "./later.ts";
import type { Projects } from "./projects.ts";
import { noCompany, noCopies, noMerges, noPosts, noTeam } from "./stand-ins.ts";
import type { Tasks } from "./tasks.ts";

export type Chats = ReturnType<typeof wireChats>;

/**
 * Areas that must be wired before the chats. Their members are taken apart as soon as wireChats
 * runs, so none of them can be filled in afterwards.
 */
export interface ChatParts {
  readonly tasks: Tasks;
  readonly projects: Projects;
  readonly agents: Agents;
  readonly accounts: Accounts;
  readonly approvals: Approvals;
  /**
   * Handed unchanged to startRun with each order that a chat gives.
   */
  readonly runs: RunnerDeps;
  readonly pack: RulePack;
}

/** The tasks of the projects, and the chats in which the AI works on them. */
export function wireChats(core: Core, later: Later, parts: ChatParts) {
  const { appFolder, brand, emit, lock, log, machine, messages } = core;
  const { store, history } = parts.tasks;
  const { projects, repo, rules } = parts.projects;
  const { accounts, runRegistry } = parts.accounts;
  const { bridges, notifyTask, preset } = parts.approvals;

  // Looks up later.tasksApi at each call, since that service doesn't exist yet when this function
  // is given to the chat.
  const announce = (projectId: string, taskId: string) =>
    later.tasksApi?.announce(projectId, taskId);
  // One value serves both the lead note and the chat itself, so the tag that the AI is told and
  // the tag that the chat is given can't drift apart.
  const teamTag = teamBlockTag(brand.companyName);
  const guideNote = guideNoteOf(core);
  const chat = createChat({
    getProject: (id) => projects.get(id),
    isAdopting: (id) => projects.isAdopting(id),
    ensureRepo: ({ path }) => repo.ensure(path),
    registry: runRegistry,
    runModes: createRunModes({ preset }),
    startRun: (order) => startRun(parts.runs, order),
    // The team's part is spread last, so its noTeam: true wins over a field of the same name in
    // the run.
    leadNote: (run) => chatRunNote({ ...run, ...noTeam.inLeadNote }, teamTag, guideNote),
    // The project's rules are read at each call, so an edited rule counts from the next block that
    // is built.
    rulesBlock: async ({ path }) => rulesBlock(parts.pack, "lead", "light", await rules.read(path)),
    appFolder,
    git: (folder) => createChatGit(machine.platform, folder),
    lock,
    messages,
    tasks: {
      store,
      history,
      copies: noCopies,
      merge: noMerges,
      changed: announce,
      // The kind is "done" even for a failure; the failed flag tells them apart. Status "error"
      // gives failed: true, and any other status gives false. notifyTask catches its own lookup
      // errors, so a missing label can't disturb the end of a run.
      ended: (projectId, taskId, status) =>
        notifyTask({ kind: "done", projectId, taskId, failed: status === "error" }),
    },
    post: noPosts,
    company: noCompany,
    teamTag,
    team: noTeam,
    // Lists the accounts with what decides whether a role can use them. The quota is weighed
    // against the present time at each call, so an answer shouldn't be kept for later.
    async roleCandidates() {
      const profiles = await accounts.list();
      return profiles.map((profile) => ({
        id: profile.id,
        provider: profile.provider,
        loggedIn: usable(profile),
        inUse: profile.inUse,
        outOfQuota: quotaBlocks(profile.quota, Date.now()),
      }));
    },
    rules: { tag: ruleBlockTag(brand.companyName), store: rules },
    quota: {
      mark: (profileId, resetAt) => accounts.markQuota(profileId, resetAt),
      clear: (profileId) => accounts.clearQuota(profileId),
    },
    login: {
      mark: (profileId) => accounts.markLogin(profileId),
      clear: (profileId, seen) => accounts.clearLogin(profileId, seen),
      seen: (profileId) => accounts.loginMark(profileId),
    },
    async observedModel(profileId, model) {
      // The registry answers whether the model is news for this account. Telling the page without
      // that check would send a "logins" event for a model it already shows.
      const isNew = await parts.agents.registry.setObservedModel(profileId, model);
      if (isNew) emit({ kind: "logins" }); // the page names the model beside the account
    },
    emit,
    log,
  });

  /** The projects with a chat that waits for the user's permission. */
  const approvalProjects = () =>
    new Set(Array.from(bridges.waitingRuns(), (runId) => chat.projectOfRun(runId) ?? []).flat());
  // Takes functions of the finished chat, which is why it can't be made earlier. For
  // approvalProjects, a waiting run without a project becomes an empty list that flat() removes,
  // and the set keeps one entry for a project with two waiting runs.
  const tasksApi = createTasksApi({
    store,
    history,
    copies: noCopies,
    merge: noMerges,
    teamActive: noTeam.isActive,
    teamPhase: noTeam.phase,
    running: chat.running,
    runningProjects: chat.runningProjects,
    activeRuns: chat.taskRuns,
    approvalProjects,
    projectExists: async (id) => (await projects.get(id)) !== null,
    // An unknown project counts as not loose; projectExists is what tells that it is missing.
    isLoose: async (id) => (await projects.get(id))?.loose === true,
    hiddenProjects: () => projects.hiddenIds(),
    emit,
    log,
  });
  const { handlers } = tasksApi;
  const tasksHistory: Handlers<"tasks.history"> = {
    /** A page that builds a chat anew has forgotten what its AI waits for; others ignore repeats. */
    async "tasks.history"(request) {
      // Goes out before the history is asked for. A request that comes round again as the same
      // event reaches the page, but tell in the approvals keeps it from the desktop.
      bridges.announcePending();
      return handlers["tasks.history"](request);
    },
  };
  // The order of the spreads matters: tasksHistory comes last so that it replaces the plain
  // "tasks.history" of the tasks API. Placed earlier, it would be overwritten, and a reloaded page
  // would not hear of waiting requests.
  return { chat, tasksApi, handlers: { ...chat.handlers, ...handlers, ...tasksHistory } };
}

/** Where the AI reads about the program itself; chats do without when the brand names no such place. */
function guideNoteOf({ brand, build, log }: Core): string | undefined {
  // An error costs the chats no more than this note: undefined goes to chatRunNote in its place
  // and the wiring goes on. The note is built once per wiring, not per run.
  try {
    return productGuideNote({
      productName: brand.productName,
      appVersion: build.version,
      guideIndexUrl: brand.urls.guideIndex ?? "",
      guideUrl: brand.urls.guide ?? "",
    });
  } catch (error) {
    log.warn("chat_guide_note_failed", { name: errorName(error) });
    return undefined;
  }
}
