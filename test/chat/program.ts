import { mkdirSync } from "node:fs";
import { delimiter, join, resolve } from "node:path";
import { createAdapter } from "@app/adapters/adapter";
import type { AdapterDeps } from "@app/adapters/deps";
import { ruleBlockTag, teamBlockTag } from "@app/core/prompt/block-tags";
import { createMessages } from "@app/main/brand/messages";
import { createApprovalBridge } from "@app/main/approval/bridge";
import { createApprovalRegistry } from "@app/main/approval/registry";
import type { RunnerDeps } from "@app/main/headless/agents/project-runner";
import { createRunModes } from "@app/main/headless/agents/run-modes";
import { createHeadlessProfiles } from "@app/main/headless/agents/profiles";
import { createFileStore } from "@app/main/headless/files/file-store";
import { createJsonProfileStore } from "@app/main/headless/files/profile-store";
import { createChatGit } from "@app/main/headless/git/chat-git";
import { dispatch } from "@app/main/ipc/frame";
import { persistedWriter } from "@app/main/persisted/accepted-grants";
import { attempt } from "@app/main/persisted/writer-lock";
import { createApprovalRules } from "@app/main/services/approvals/approval-rules";
import { createChat } from "@app/main/services/chat/chat";
import type { ChatDeps } from "@app/main/services/chat/chat";
import { createChatRunner } from "@app/main/services/chat/chat-runner";
import { createChatHistory } from "@app/main/services/chat/history";
import { createProjectHandlers } from "@app/main/services/projects/project-handlers";
import { createProjectRepo } from "@app/main/services/projects/project-repo";
import { createRulesStore } from "@app/main/services/projects/rules-store";
import { createProjectsService } from "@app/main/services/projects/projects";
import { createNodeFileStore } from "@app/main/services/store/node-file-store";
import { createTaskStore } from "@app/main/services/tasks/task-store";
import { createTasksApi } from "@app/main/services/tasks/tasks-api";
import type { TasksApi } from "@app/main/services/tasks/tasks-api";
import { createPlatform } from "@app/platform/platform";
import { approvalPipePath } from "@app/platform/pipes";
import { createProcessProbe, machineStartedAt } from "@app/platform/process-probe";
import type { IpcChannel, IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { AppEvent } from "@app/shared/ipc/events";
import type { LogFields, Logger } from "@app/shared/log";
import { PROVIDERS } from "@app/shared/runs/run-events";
import type { Adapters } from "@app/shared/runs/adapter";

const checkout = resolve(import.meta.dirname, "../..");
const brand = { appId: "workbench.test", productName: "Work Bench" };
const COMPANY = "Acme";
const teamTag = teamBlockTag(COMPANY);
const TEXTS = {
  "savePoints.chat.before": "Trước khi AI làm",
  "savePoints.chat.after": "AI làm: {request}",
  "folders.loose.dir": "Việc lẻ",
  "folders.loose.name": "Việc",
};

export type Program = Awaited<ReturnType<typeof startProgram>>;

/**
 * The projects, tasks and chats as the program puts them together, over the folder `data` of a root.
 * The AI tools are those in its folder `tools`.
 */
export async function startProgram(root: string, changes: Partial<ChatDeps> = {}) {
  const [data, workspace, home] = ["data", "workspace", "home"].map((name) => join(root, name)) as [
    string,
    string,
    string,
  ];
  for (const folder of [data, workspace, home]) mkdirSync(folder, { recursive: true });
  const lock = await attempt({ kind: "appData", holder: "app", dir: data, singleInstance: true });
  if (!lock.ok) throw new Error("another program works here");
  persistedWriter(lock.grant);

  const logged: (LogFields & { readonly event: string })[] = [];
  const write = (event: string, fields: LogFields = {}) => void logged.push({ event, ...fields });
  const log: Logger = { info: write, warn: write, error: write };
  const events: AppEvent[] = [];
  const listeners = new Set<() => void>();
  const emit = (event: AppEvent) => {
    events.push(event);
    for (const listener of listeners) listener();
  };

  const env = {
    ...process.env,
    PATH: [join(root, "tools"), process.env.PATH].join(delimiter),
    HOME: home,
    XDG_CONFIG_HOME: "",
  };
  const platform = createPlatform({ brand, env });
  const { registry, forAdapters } = createHeadlessProfiles({
    store: createJsonProfileStore(join(data, "profiles.json")),
    log,
  });
  const files = createFileStore();
  const secrets = {
    get: async () => null,
    set: async () => {},
    delete: async () => {},
    names: async () => [],
  };
  const adapterDeps: AdapterDeps = {
    platform,
    profiles: forAdapters,
    envPorts: { files, secrets, log },
    log,
    toolCwd: data,
  };
  const adapters = Object.fromEntries(
    PROVIDERS.map((provider) => [provider, createAdapter(provider, adapterDeps)]),
  ) as unknown as Adapters;
  const lockPorts = {
    files,
    processes: createProcessProbe(),
    clock: { now: () => Date.now() },
    machineStartedAt,
    log,
  };

  const messages = createMessages([TEXTS]);
  let tasksApi: TasksApi | undefined;
  const announce = (projectId: string, taskId: string) => tasksApi?.announce(projectId, taskId);
  const store = createTaskStore({
    file: join(data, "tasks.json"),
    log,
    changed: (projectId, { id }, gone) => (gone ? undefined : announce(projectId, id)),
  });
  const history = createChatHistory({ dir: join(data, "chats"), log });
  const repo = createProjectRepo({ platform, brand, files, log });
  const projects = createProjectsService({
    internalProject: () => null,
    // The system's temporary folders are no place for projects, except for these.
    platform: {
      ...platform,
      paths: { ...platform.paths, isSafeProjectRoot: () => true },
    },
    workspaceDir: async () => workspace,
    registryFile: join(data, "projects.json"),
    templatesDir: join(checkout, "templates"),
    brandDir: join(checkout, "brand"),
    locale: "vi",
    brand,
    secrets,
    picker: { pickFolder: async () => null },
    files: createNodeFileStore(),
    messages,
    log,
  });

  const approvals = createApprovalRegistry();
  const rules = createApprovalRules({ file: join(data, "approval-rules.json"), log });
  const preset = async () => "balanced" as const;
  const runnerDeps: RunnerDeps = {
    adapters,
    appFolder: ".workbench",
    preset,
    approvals,
    newBridge: ({ cwd, ...more }) =>
      createApprovalBridge({
        ...more,
        projectRoot: cwd,
        pipePath: (token) => approvalPipePath(brand.appId, token),
        home,
        tempDirs: [],
        preset,
        rules,
        emit,
        log,
      }),
    approvalScript: () => ({
      exe: process.execPath,
      script: join(checkout, "approval", "approver.mjs"),
    }),
    memory: lockPorts,
    log,
  };
  const chat = createChat({
    getProject: (id) => projects.get(id),
    isAdopting: (id) => projects.isAdopting(id),
    ensureRepo: ({ path }) => repo.ensure(path),
    registry,
    runner: createChatRunner({ runs: runnerDeps, teamTag }),
    teamTag,
    rules: {
      tag: ruleBlockTag(COMPANY),
      store: createRulesStore({ appFolder: ".workbench", log }),
    },
    runModes: createRunModes({ preset }),
    appFolder: ".workbench",
    git: (folder) => createChatGit(platform, folder),
    lock: lockPorts,
    messages,
    tasks: { store, history, changed: announce },
    emit,
    log,
    ...changes,
  });
  tasksApi = createTasksApi({
    store,
    history,
    archive: history,
    running: chat.running,
    runningProjects: chat.runningProjects,
    activeRuns: chat.taskRuns,
    projectExists: async (id) => (await projects.get(id)) !== null,
    isLoose: async (id) => (await projects.get(id))?.loose === true,
    hiddenProjects: () => projects.hiddenIds(),
    emit,
    log,
  });
  const handlers = {
    ...createProjectHandlers({
      projects,
      looseTasks: store,
      activity: {
        copyTasks: async () => [],
        chatRuns: chat.running,
        teamActive: () => false,
        previewRunning: () => false,
        heldPosts: async () => 0,
      },
      log,
    }),
    ...tasksApi.handlers,
    ...chat.handlers,
  };

  /** Waits until one of the events that came, or come, is the one. */
  function event(isIt: (event: AppEvent) => boolean): Promise<AppEvent> {
    return new Promise((done) => {
      const look = () => {
        const found = events.find(isIt);
        if (!found) return;
        listeners.delete(look);
        done(found);
      };
      listeners.add(look);
      look();
    });
  }

  return {
    data,
    workspace,
    chat,
    store,
    events,
    logged,
    event,
    approvals,
    /** What the page would get; a refusal is thrown. */
    async ask<C extends IpcChannel>(channel: C, request: IpcRequest<C>): Promise<IpcData<C>> {
      const answer = await dispatch(channel, request, handlers, log, true);
      if (!answer.ok) throw Object.assign(new Error(answer.error.code), answer.error);
      return answer.data as IpcData<C>;
    },
    /** The last event of a run. */
    ended: (runId: string) =>
      event(
        (each) => each.kind === "run" && each.runId === runId && each.event.type === "run_finished",
      ),
    async close() {
      await chat.interruptAll();
      await lock.grant.release();
    },
  };
}
