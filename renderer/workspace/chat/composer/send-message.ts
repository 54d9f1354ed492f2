/*
 * Takes a composer text to a run of the AI, to the team's planner, or into the queue. `send` turns
 * the text into a message and, unless the chat is busy, hands it to `sendRequest`, which the queue
 * is also given for messages that had to wait. That function checks the account, holds
 * `core.sending` for the length of the bridge call and returns an outcome: `started` ties the new
 * run to this chat, while `refused` sorts the error into waiting, a stale run mode or a plain
 * failure. Planner messages raise the same `core.sending` flag.
 */
import type { IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { IpcAnswer, IpcError } from "@app/shared/ipc/errors";
import { longText } from "@app/shared/ipc/fields";
import { profileNeedingConsent } from "../../../accounts/profile-facts.ts";
import { ipcErrorKey } from "../../../foundation/ipc-error-key.ts";
import type { Store } from "../../../foundation/store.ts";
import type { TeamModel } from "../../team/team-model.ts";
import { isBusy, type ChatCore } from "../chat-core.ts";
import type { SentRequest, WaitingReason } from "../chat-state.ts";
import type { RunReceiver } from "../run/receive-events.ts";
import { runProfileOf } from "../run/run-profile.ts";
import { createMessageQueue, isPlain, MODE_CHANGED_KEY, type SendOutcome } from "./queue.ts";
import type { RunModeSync } from "./run-mode-sync.ts";

/**
 * Refusals under these keys mean wait, not failure: `refused` returns the reason and sets no
 * error, so "chat.error.mergePending" gives "merge".
 */
const WAITING_KEYS: Readonly<Partial<Record<string, WaitingReason>>> = {
  "chat.error.tooManyTasks": "turn",
  "chat.error.mergePending": "merge",
};
const COPY_KEYS: readonly (string | undefined)[] = [
  "tasks.error.copyFolderBlocked",
  "tasks.error.copyWorktreeLocked",
];

const NO_ERROR = { errorKey: undefined, errorBy: undefined, errorDetail: undefined };

const requestOf = (
  place: ChatCore["place"],
  profileId: string,
  message: SentRequest,
): IpcRequest<"chat.send"> => {
  const { text, attachments, model, effort, newConversation, command } = message;
  const { runMode, runModeGen } = message;
  return {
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
};

export interface SendingNeeds {
  readonly core: ChatCore;
  readonly runs: RunReceiver;
  readonly modes: RunModeSync;
  readonly team: TeamModel;
  readonly draft: Store<string>;
}

export type Sending = ReturnType<typeof createSending>;

/** The way of a message from the composer to the AI. What has to wait goes through the queue. */
export function createSending({ core, runs, modes, team, draft }: SendingNeeds) {
  const { bridge, store, change, place, providerOf, taskId } = core;

  const queue = createMessageQueue({ core, modes, draft, sendRequest });

  /** Sends what was typed, or has it wait. */
  async function send(
    typed: string,
    { newConversation }: Pick<SentRequest, "newConversation"> = {},
  ): Promise<boolean> {
    const text = typed.trim();
    if (text === "") return false;
    const command = isCommand(text);
    // While the planner is on, plain text leaves here, before the length check and without
    // attachments; a known command goes on down.
    if (store.get().planner && !command) return sendToPlanner(text);
    if (!longText(text)) {
      change({ ...NO_ERROR, errorKey: "ui.chat.textTooLong" });
      return false;
    }
    const chosen = providerOf(store.get().profileId);
    // A task needs a run mode for ordinary text, so a missing one is refreshed once; if it is
    // still missing, nothing is sent. Commands skip this because they carry no mode fields.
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
    if (isBusy(core) || waiting || planner) queue.add(message);
    else if (!queue.settle(message, await sendRequest(message), "composer")) return false;
    // A file that was attached meanwhile goes with the next message.
    change({ attachments: store.get().attachments.filter((ref) => !attachments.includes(ref)) });
    return true;
  }

  // "/compact now" yields the name "compact", which must match exactly in a list loaded for the
  // chosen account. Other text that starts with a slash is treated as an ordinary message.
  function isCommand(text: string): boolean {
    const name = /^\/(\S+)/.exec(text)?.[1];
    const { commands, profileId } = store.get();
    if (name === undefined || commands?.profileId !== profileId) return false;
    return commands?.list.some((command) => command.name === name) ?? false;
  }

  /** Sends one message as it is, to its own account or to the chosen one. */
  async function sendRequest(message: SentRequest): Promise<SendOutcome> {
    // A plain message without its own account goes to the planner here too, since the queue may
    // call this after the planner came on.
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
    let answer: IpcAnswer<IpcData<"chat.send">>;
    beginSending();
    // If the bridge call throws, the flag must still fall, or `sendToPlanner` would turn away
    // later messages.
    try {
      answer = await bridge.invoke("chat.send", requestOf(place, profileId, message));
    } finally {
      core.sending = false; // and nothing runs between here and the run becoming this chat's
    }
    if (!answer.ok) return refused(message, answer.error);
    started(answer.data.runId, message, profileId);
    return "sent";
  }

  /** Another message waits from here on, until `core.sending` is taken back. */
  function beginSending(): void {
    core.sending = true;
    change({ planReady: undefined, planNotes: undefined });
  }

  function started(runId: string, message: SentRequest, profileId: string): void {
    // The order matters: the account and model are known before events are applied, and the run is
    // active before the replay, so that a buffered `run_finished` can clear it again. The user's
    // card is added before the replay, so that the answer lands below it.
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

  function refused(message: SentRequest, error: IpcError): SendOutcome {
    // An invalid request that named a run mode is taken as a sign of an outdated mode: the modes
    // are refreshed without waiting for them, and the caller gets "stale" with no error set.
    if (message.runMode !== undefined && error.code === "invalid_request") {
      void modes.refreshRunMode(true);
      return "stale";
    }
    const waiting = error.key === undefined ? undefined : WAITING_KEYS[error.key];
    if (waiting) return waiting;
    // Only a message that already carries its account, and has files, reads "forbidden" as missing
    // files; otherwise the error's own key is shown.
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

  async function sendToPlanner(text: string): Promise<boolean> {
    const { run } = team.store.get();
    // False here sets no error, whether there is no team run or another send is under way.
    if (!run || core.sending) return false;
    beginSending();
    const sent = await team.planMessage(text, run.runId).finally(() => (core.sending = false));
    if (sent) {
      change(NO_ERROR);
      core.transcript.add({ kind: "user", text: text.trim(), attachments: 0 });
      // The team may have gone on to work before its answer came: then nothing else calls the queue.
      const { planner, queueHeld } = store.get();
      if (!planner && !queueHeld) void queue.sendNext();
    } else change({ ...NO_ERROR, errorKey: team.store.get().errorKey });
    return sent;
  }

  return {
    send,
    sendRequest,
    queue,

    // This never queues: in a busy chat, or with another provider, it answers false, as it does
    // for every outcome but "sent".
    async compact(): Promise<boolean> {
      const { profileId, waiting, planner } = store.get();
      const provider = providerOf(profileId);
      const able = provider === "claude" || provider === "antigravity";
      if (!able || isBusy(core) || waiting || planner) return false;
      const message = { text: "/compact", attachments: [], command: true } as const;
      return (await sendRequest(message)) === "sent";
    },
    // This only asks: the run stays active in the store until its `run_finished` event clears it.
    async stop(): Promise<void> {
      const { activeRunId: runId } = store.get();
      if (runId === undefined) return;
      const answer = await bridge.invoke("chat.stop", { runId });
      if (!answer.ok) change({ errorKey: ipcErrorKey(answer.error) });
    },
  };
}
