import type { Store } from "../../../foundation/store.ts";
import { hasFreeRunSlot } from "../../tasks/tasks-state.ts";
import { isBusy, type ChatCore } from "../chat-core.ts";
import type { QueuedMessage, SentRequest, WaitingReason } from "../chat-state.ts";
import type { RunModeSync } from "./run-mode-sync.ts";

/** A message that finds no free place waits, for a turn or for the merge. */
export type SendOutcome = "sent" | "stale" | "failed" | WaitingReason;

/** Who sent a message: somebody at the composer, the queue itself, or a button that sends it again. */
export type Sender = "composer" | "queue" | "retry";

export const MODE_CHANGED_KEY = "ui.chat.mode.queuedBack";

/** Only plain words can go to a team's planner: it takes no files and knows no commands. */
export const isPlain = ({ attachments, command }: SentRequest): boolean =>
  attachments.length === 0 && !command;

export interface QueueNeeds {
  readonly core: ChatCore;
  readonly modes: RunModeSync;
  readonly draft: Store<string>;
  readonly sendRequest: (message: SentRequest) => Promise<SendOutcome>;
}

/** The messages that wait: for the AI to finish, for a free place, or for their writer. */
export function createMessageQueue({ core, modes, draft, sendRequest }: QueueNeeds) {
  const { store, change } = core;

  const add = (message: SentRequest, first = false) =>
    store.set((state) => {
      const queued: QueuedMessage = { ...message, id: core.transcript.freshId() };
      return { ...state, queue: first ? [queued, ...state.queue] : [...state.queue, queued] };
    });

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

  /** Puts a message where it belongs after a try to send it. Answers whether its writer is rid of it. */
  function settle(message: SentRequest, outcome: SendOutcome, sender: Sender): boolean {
    switch (outcome) {
      case "sent":
        return true;
      case "turn":
      case "merge":
        change({ waiting: outcome });
        add(message, sender === "queue");
        return true;
      case "stale":
        // What was typed still stands in the composer.
        if (sender === "composer") change({ errorKey: MODE_CHANGED_KEY });
        else backToComposer([message]);
        break;
      case "failed":
        if (sender === "queue") add(message, true);
        break;
    }
    change({ queueHeld: store.get().queue.length > 0 });
    return false;
  }

  async function sendNext(): Promise<void> {
    const { queue, planner } = store.get();
    const [next, ...rest] = queue;
    if (!next || isBusy(core)) return;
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
    settle(next, await sendRequest(next), "queue");
  }

  return {
    add,
    backToComposer,
    settle,
    sendNext,
    /** Sends what waited for a place, as soon as there is one. */
    resume(): void {
      const { waiting, merge } = store.get();
      if (!waiting || isBusy(core) || merge?.state === "merging") return;
      if (hasFreeRunSlot(core.tasks.store.get(), core.projectId)) void sendNext();
    },
    remove(id: number): void {
      const queue = store.get().queue.filter((message) => message.id !== id);
      change({ queue, ...(queue.length === 0 && { waiting: undefined }) });
    },
  };
}
