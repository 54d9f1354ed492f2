import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { IpcChannel } from "@app/shared/ipc/channels";
import { isAppEvent } from "@app/shared/ipc/events";
import type { AppEvent } from "@app/shared/ipc/events";
import type { ChatRunKind } from "@app/core/prompt/lead-note";
import type { RunEvent, RunFinishedEvent } from "@app/shared/runs/run-events";
import { createRunModes } from "../../../headless/agents/run-modes.ts";
import { filesOn } from "../../../headless/agents/testing/fake-run.ts";
import type { RunOrder } from "../../../headless/agents/start-run.ts";
import type { ChatGit } from "../../../headless/git/chat-git.ts";
import { dispatch } from "../../../ipc/frame.ts";
import { taskPorts } from "../../tasks/testing/task-ports.ts";
import { createTaskStore } from "../../tasks/task-store.ts";
import { dataFolder } from "../../../persisted/testing/data-folder.ts";
import { createChat } from "../chat.ts";
import type { ChatDeps } from "../chat.ts";
import { createChatHistory } from "../../tasks/chat-history.ts";
import type { ChatTasks, ChatTeam } from "../ports.ts";

/**
 * Can close a scripted run as successful; a test adds it to its own list of events.
 */
export const finished: RunFinishedEvent = {
  type: "run_finished",
  status: "success",
  sessionId: "s1",
};

/** A folder's history without git: each save point is one more commit. */
export function scriptedGit(changes: Partial<ChatGit> = {}) {
  const savePoints: string[] = [];
  // The id follows from the number of save points: "cccccc0" before the first, "cccccc1" after it.
  const head = () => `${savePoints.length}`.padStart(7, "c");
  // `changes` is spread last and replaces single methods. A replaced `commitAll` no longer adds to
  // `savePoints`, so the default `head` then stands still.
  const git: ChatGit = {
    isRepo: async () => true,
    hasEnvFileStaged: async () => false,
    commitAll: async (message) => {
      // The push comes first, so the commit answers the new head and not the one before it.
      savePoints.push(message);
      return head();
    },
    head: async () => head(),
    changes: async () => [{ path: "menu.md", status: "M" }],
    patch: async () => "",
    status: async () => " M menu.md",
    ...changes,
  };
  return { git, savePoints };
}

/**
 * No run to show and none active; an attempt to start one is refused with the general team error.
 */
export const idleTeam: ChatTeam = {
  isActive: () => false,
  runState: () => null,
  view: () => null,
  start: async () => ({ ok: false, key: "team.error.other" }),
};

/** What the page sends with a message to a task whose run mode nobody changed. */
export const inTask = (taskId: string) => ({ taskId, runMode: "auto", runModeGen: 0 });

/** The chat with a run that tells these events, over a real store and history. */
export async function scriptedChat(
  events: readonly RunEvent[] | ((order: RunOrder) => AsyncIterable<RunEvent>),
  changes: (parts: {
    readonly data: string;
    readonly tasks: ChatTasks;
  }) => Partial<ChatDeps> = () => ({}),
) {
  const data = await dataFolder();
  const project = join(data, "project");
  mkdirSync(project);
  // Keeps just the event names of all three log levels, in order; the fields that go with them are
  // dropped.
  const logged: string[] = [];
  const write = (event: string) => void logged.push(event);
  const log = { info: write, warn: write, error: write };
  const store = createTaskStore({ file: join(data, "tasks.json"), log });
  const history = createChatHistory({ dir: join(data, "chats"), log });
  const { copies, merge } = taskPorts(store);
  const tasks: ChatTasks = {
    store,
    history,
    copies,
    merge,
    changed: () => {},
    ended: () => {},
  };
  const emitted: AppEvent[] = [];
  /** The runs that were ordered, each with what its AI would be told about its part. */
  const started: { readonly order: RunOrder; readonly part: ChatRunKind }[] = [];
  let interrupts = 0;
  let ids = 0;
  // The parts from `changes` are spread last, so a test can replace any of these defaults.
  const chat = createChat({
    // The id "gone" plays a project that does not exist; other ids all share the one folder.
    getProject: async (id) =>
      id === "gone" ? null : { id, title: id, path: project, createdAt: "2026-01-01" },
    registry: {
      checkRun: async (id) => profileOf(id),
      get: async (id) => profileOf(id),
    },
    startRun(order) {
      // `leadNote` below writes the part as JSON, and this reads it back. A test that replaces
      // `leadNote` must still return JSON, or the run fails to start here.
      started.push({ order, part: JSON.parse(order.leadNote!) });
      return {
        async *[Symbol.asyncIterator]() {
          // A function is called when the run is first read, with the order at hand, so its events
          // can depend on what was asked.
          yield* typeof events === "function" ? events(order) : events;
        },
        // Counts the call and nothing more: the scripted events go on unless the test's own stream
        // ends them.
        async interrupt() {
          interrupts += 1;
        },
      };
    },
    leadNote: (part) => JSON.stringify(part),
    rulesBlock: async () => "",
    appFolder: ".app",
    isAdopting: () => false,
    ensureRepo: async () => {},
    runModes: createRunModes({ preset: async () => "balanced" }),
    // Each call makes a fresh history, so heads begin again at "cccccc0". A test that follows
    // commits across calls passes in one `git` of its own.
    git: () => scriptedGit({ status: async () => "" }).git,
    lock: {
      files: filesOn({}),
      processes: { isAlive: () => true },
      clock: { now: () => 0 },
      machineStartedAt: () => 0,
      log,
    },
    messages: (key) => key,
    tasks,
    post: {
      instructions: () => null,
      knowsStyle: () => false,
      keptPosts: () => [],
      blockTexts: () => [],
    },
    company: { guidePrompt: (stage, text) => `${stage}: ${text}` },
    teamTag: "acme-team",
    team: idleTeam,
    roleCandidates: () => [],
    rules: {
      tag: "acme-rule",
      store: {
        read: async () => null,
        change: async () => ({ ok: false, code: "RULE_NO_FOLDER" }),
      },
    },
    quota: { mark: () => {}, clear: () => {} },
    login: { mark: () => {}, clear: () => {}, seen: () => 0 },
    observedModel: () => {},
    emit: (event) => {
      // An event that fails the page's own check throws before it is recorded, so `emitted` holds
      // valid events only.
      if (!isAppEvent(event)) throw new Error(`the page refuses ${JSON.stringify(event)}`);
      emitted.push(event);
    },
    log,
    newId: () => `run-${++ids}`,
    ...changes({ data, tasks }),
  });
  /** The answer, or the key or code of the refusal. */
  const ask = async (channel: IpcChannel, request: unknown): Promise<unknown> => {
    const answer = await dispatch(channel, request, chat.handlers, log, true);
    return answer.ok ? answer.data : (answer.error.key ?? answer.error.code);
  };
  return {
    chat,
    ask,
    // `more` comes last and can replace the project, the profile or the text as well as add the
    // fields from `inTask`.
    send: (text: string, more: Readonly<Record<string, unknown>> = {}) =>
      ask("chat.send", { projectId: "p", profileId: "claude:a", text, attachments: [], ...more }),
    project,
    store,
    history,
    emitted,
    started,
    logged,
    // A function, because a plain number would stay at the value it had when this object was
    // built.
    interrupts: () => interrupts,
    notices: () => emitted.flatMap((event) => (event.kind === "chat" ? [event.notice] : [])),
  };
}

/**
 * "codex:b" gets the codex provider; other ids, such as the default "claude:a", get claude.
 */
const profileOf = (id: string) => ({
  id,
  provider: id.startsWith("codex") ? ("codex" as const) : ("claude" as const),
  label: "a",
  mode: "login" as const,
  createdAt: "2026-01-01",
});

/** Resolves once no chat runs any more. */
export async function idle(chat: { activeCount(): number }): Promise<void> {
  // Looks every 5 ms and has no time limit, so a run that does not end holds the test until the
  // test runner gives up.
  while (chat.activeCount() > 0) await new Promise((resolve) => setTimeout(resolve, 5));
}
