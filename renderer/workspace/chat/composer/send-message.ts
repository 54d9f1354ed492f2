import type { IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { IpcAnswer, IpcError } from "@app/shared/ipc/errors";
import { longText } from "@app/shared/ipc/fields";
import { profileNeedingConsent } from "../../../accounts/profile-facts.ts";
import { ipcErrorKey } from "../../../foundation/ipc-error-key.ts";
import type { Store } from "../../../foundation/store.ts";
import { hasFreeRunSlot } from "../../tasks/tasks-state.ts";
import type { TeamModel } from "../../team/team-model.ts";
import { isMergeRun, type ChatCore } from "../chat-core.ts";
import type { QueuedMessage, SentRequest, WaitingReason } from "../chat-state.ts";
import type { RunFollower } from "../run/receive-events.ts";
import { runProfileOf } from "../run/run-profile.ts";
import type { RunModeSync } from "./run-mode-sync.ts";

/** A message that finds no free place waits, for a turn or for the merge. */
export type SendOutcome = "sent" | "stale" | "failed" | WaitingReason;

const WAITING_KEYS: Readonly<Partial<Record<string, WaitingReason>>> = {
  "chat.error.tooManyTasks": "turn",
  "chat.error.mergePending": "merge",
};
const COPY_KEYS: readonly (string | undefined)[] = [
  "tasks.error.copyFolderBlocked",
  "tasks.error.copyWorktreeLocked",
];
const MODE_CHANGED_KEY = "ui.chat.mode.queuedBack";

const NO_ERROR = { errorKey: undefined, errorBy: undefined, errorDetail: undefined };

/** Only plain words can go to a team's planner: it takes no files and knows no commands. */
const isPlain = ({ attachments, command }: SentRequest): boolean =>
  attachments.length === 0 && !command;

export interface SendingNeeds {
  readonly core: ChatCore;
  readonly runs: RunFollower;
  readonly modes: RunModeSync;
  readonly team: TeamModel;
  readonly draft: Store<string>;
}

export type Sending = ReturnType<typeof createSending>;

/** The way of a message: out of the composer, through the queue, to the AI. */
export function createSending({ core, runs, modes, team, draft }: SendingNeeds) {
  const { bridge, store, change, place, providerOf, taskId } = core;

  const isBusy = () => store.get().activeRunId !== undefined || core.sending;

  /** Another message waits from here on, until `core.sending` is taken back. */
  function beginSending(): void {
    core.sending = true;
    change({ planReady: undefined, planNotes: undefined });
  }

  async function sendToPlanner(text: string): Promise<boolean> {
    const { run } = team.store.get();
    if (!run || core.sending) return false;
    beginSending();
    const sent = await team.planMessage(text, run.runId).finally(() => (core.sending = false));
    if (sent) {
      change(NO_ERROR);
      core.transcript.add({ kind: "user", text: text.trim(), attachments: 0 });
      // The team may have gone on to work before its answer came: then nothing else calls the queue.
      const { planner, queueHeld } = store.get();
      if (!planner && !queueHeld) void sendNextQueued();
    } else change({ ...NO_ERROR, errorKey: team.store.get().errorKey });
    return sent;
  }

  function refused(message: SentRequest, error: IpcError): SendOutcome {
    if (message.runMode !== undefined && error.code === "invalid_request") {
      void modes.refreshRunMode(true);
      return "stale";
    }
    const waiting = error.key === undefined ? undefined : WAITING_KEYS[error.key];
    if (waiting) return waiting;
    const filesGone =
      message.profileId !== undefined &&
      message.attachments.length > 0 &&
      error.code === "forbidden";
    change({
      errorKey: filesGone ? "ui.chat.retryFilesMissing" : ipcErrorKey(error),
      errorBy: error.blockedBy,
      errorDetail: COPY_KEYS.includes(error.key) ? error.reason : undefined,
    });
    return "failed";
  }

  function started(runId: string, message: SentRequest, profileId: string): void {
    core.learn(runId, {
      sent: { ...message, profileId },
      ...runProfileOf(store.get().profiles, profileId, message.model),
    });
    runs.adoptRun(runId);
    change({
      ...NO_ERROR,
      waiting: undefined,
      queueHeld: false,
      activeRunId: runId,
      activeRunStartedAt: Date.now(),
    });
    const { text, attachments } = message;
    core.transcript.add({ kind: "user", text, attachments: attachments.length });
    runs.replayBuffered(runId);
  }

  /** Sends one message as it is, to its own account or to the chosen one. */
  async function sendRequest(message: SentRequest): Promise<SendOutcome> {
    if (message.profileId === undefined && store.get().planner && isPlain(message))
      return (await sendToPlanner(message.text)) ? "sent" : "failed";
    const profileId = message.profileId ?? store.get().profileId;
    if (profileId === undefined) {
      change({ errorKey: "ui.chat.noProfile" });
      return "failed";
    }
    if (providerOf(profileId) === undefined) {
      change({ errorKey: "profiles.error.notFound" }); // removed since the message was first sent
      return "failed";
    }
    const g1Blocked = profileNeedingConsent(store.get().profiles, [profileId]);
    if (g1Blocked !== undefined) {
      change({ g1Blocked });
      return "failed";
    }
    const { text, attachments, model, effort, newConversation, command } = message;
    const { runMode, runModeGen } = message;
    const request: IpcRequest<"chat.send"> = {
      ...place,
      profileId,
      text,
      attachments,
      ...(model !== undefined && { model }),
      ...(effort !== undefined && { effort }),
      ...(newConversation && { newConversation }),
      ...(command && { command }),
      ...(runMode !== undefined && { runMode }),
      ...(runMode !== undefined && runModeGen !== undefined && { runModeGen }),
    };
    let answer: IpcAnswer<IpcData<"chat.send">>;
    beginSending();
    try {
      answer = await bridge.invoke("chat.send", request);
    } finally {
      core.sending = false; // and nothing runs between here and the run becoming this chat's
    }
    if (!answer.ok) return refused(message, answer.error);
    started(answer.data.runId, message, profileId);
    return "sent";
  }

  const enqueue = (message: SentRequest, first = false) =>
    store.set((state) => {
      const queued: QueuedMessage = { ...message, id: core.transcript.freshId() };
      return { ...state, queue: first ? [queued, ...state.queue] : [...state.queue, queued] };
    });

  const holdRest = () => change({ queueHeld: store.get().queue.length > 0 });

  /** Their writer has to look at them again. */
  function backToComposer(messages: readonly SentRequest[]): void {
    const texts = [draft.get(), ...messages.map(({ text }) => text)];
    draft.set(texts.filter((text) => text.trim() !== "").join("\n\n"));
    const attachments = messages.flatMap((message) => message.attachments);
    change({
      attachments: [...new Set([...store.get().attachments, ...attachments])],
      errorKey: MODE_CHANGED_KEY,
    });
  }

  function isCommand(text: string): boolean {
    const name = /^\/(\S+)/.exec(text)?.[1];
    const { commands, profileId } = store.get();
    if (name === undefined || commands?.profileId !== profileId) return false;
    return commands?.list.some((command) => command.name === name) ?? false;
  }

  async function send(
    typed: string,
    { newConversation }: Pick<SentRequest, "newConversation"> = {},
  ): Promise<boolean> {
    const text = typed.trim();
    if (text === "") return false;
    const command = isCommand(text);
    if (store.get().planner && !command) return sendToPlanner(text);
    if (!longText(text)) {
      change({ ...NO_ERROR, errorKey: "ui.chat.textTooLong" });
      return false;
    }
    const chosen = providerOf(store.get().profileId);
    if (taskId !== undefined && !command && chosen && modes.sendFields().runMode === undefined) {
      await modes.refreshRunMode(true);
      if (modes.sendFields().runMode === undefined) {
        change({ errorKey: MODE_CHANGED_KEY });
        return false;
      }
    }
    const { model, effort, attachments, waiting, planner } = store.get();
    const message: SentRequest = {
      text,
      attachments,
      ...(command ? { command: true } : modes.sendFields()),
      ...(model !== undefined && { model }),
      ...(effort !== undefined && { effort }),
      ...(newConversation && { newConversation }),
    };
    if (isBusy() || waiting || planner) {
      enqueue(message);
      change({ attachments: [] });
      return true;
    }
    const outcome = await sendRequest(message);
    switch (outcome) {
      case "sent":
        change({ attachments: [] });
        return true;
      case "turn":
      case "merge":
        change({ attachments: [], waiting: outcome });
        enqueue(message);
        return true;
      case "stale":
        change({ errorKey: MODE_CHANGED_KEY });
        break;
      case "failed":
        break;
    }
    if (store.get().queue.length > 0) change({ queueHeld: true });
    return false;
  }

  async function sendNextQueued(): Promise<void> {
    const { queue, planner } = store.get();
    const [next, ...rest] = queue;
    if (!next || isBusy()) return;
    if (planner && next.profileId === undefined && !isPlain(next)) return;
    if (modes.isStale(next)) {
      const kept = queue.filter((message) => !modes.isStale(message));
      backToComposer(queue.filter(modes.isStale));
      change({
        queue: kept,
        queueHeld: kept.length > 0,
        ...(kept.length === 0 && { waiting: undefined }),
      });
      return;
    }
    change({ queue: rest });
    const outcome = await sendRequest(next);
    switch (outcome) {
      case "sent":
        return;
      case "stale":
        backToComposer([next]);
        return holdRest();
      case "turn":
      case "merge":
        enqueue(next, true);
        return change({ waiting: outcome });
      case "failed":
        enqueue(next, true);
        return change({ queueHeld: true });
    }
  }

  /** The message behind a run; after a reload at least the words on the screen. */
  function messageOf(runId: string, text: string): SentRequest | undefined {
    const { sent, profile } = core.about(runId);
    if (sent) return sent;
    const lastUser = store.get().cards.findLast((card) => card.kind === "user");
    const hadFiles = (lastUser?.attachments ?? 0) > 0;
    if (!hadFiles && profile?.profileId !== undefined)
      return { text, attachments: [], profileId: profile.profileId };
    change({ errorKey: hadFiles ? "ui.chat.retryFilesMissing" : "ui.chat.noProfile" });
    return undefined;
  }

  /** The history does not tell a message's mode: it goes again under the one that is shown now. */
  const missingMode = async ({ runMode, command, profileId }: SentRequest) =>
    runMode === undefined && !command && profileId !== undefined ? modes.fieldsFor(profileId) : {};

  return {
    send,
    sendRequest,
    sendNextQueued,
    backToComposer,
    isBusy,

    /** Sends what waited for a place, as soon as there is one. */
    resume(): void {
      const { waiting, merge } = store.get();
      if (!waiting || isBusy() || merge?.state === "merging") return;
      if (hasFreeRunSlot(core.tasks.store.get(), core.projectId)) void sendNextQueued();
    },
    removeQueued(id: number): void {
      const queue = store.get().queue.filter((message) => message.id !== id);
      change({ queue, ...(queue.length === 0 && { waiting: undefined }) });
    },

    async retry(
      runId: string,
      text: string,
      { newConversation }: Pick<SentRequest, "newConversation"> = {},
    ): Promise<boolean> {
      if (isMergeRun(core, runId)) return false;
      const sent = messageOf(runId, text);
      if (!sent) return false;
      const message = {
        ...sent,
        ...(await missingMode(sent)),
        ...(newConversation && { newConversation }),
      };
      if (modes.isStale(message)) {
        backToComposer([message]);
        return false;
      }
      if (isBusy() || store.get().waiting) {
        enqueue(message);
        return true;
      }
      const outcome = await sendRequest(message);
      switch (outcome) {
        case "sent":
          return true;
        case "stale":
          backToComposer([message]);
          return false;
        case "turn":
        case "merge":
          change({ waiting: outcome });
          enqueue(message);
          return true;
        case "failed":
          if (store.get().queue.length > 0) change({ queueHeld: true });
          return false;
      }
    },

    async compact(): Promise<boolean> {
      const { profileId, waiting, planner } = store.get();
      const provider = providerOf(profileId);
      const able = provider === "claude" || provider === "antigravity";
      if (!able || isBusy() || waiting || planner) return false;
      const message = { text: "/compact", attachments: [], command: true } as const;
      return (await sendRequest(message)) === "sent";
    },
    async stop(): Promise<void> {
      const { activeRunId: runId } = store.get();
      if (runId === undefined) return;
      const answer = await bridge.invoke("chat.stop", { runId });
      if (!answer.ok) change({ errorKey: ipcErrorKey(answer.error) });
    },
  };
}
