import { isBusy, isMergeRun, type ChatCore } from "../chat-core.ts";
import type { SentRequest } from "../chat-state.ts";
import type { RunModeSync } from "./run-mode-sync.ts";
import type { Sending } from "./send-message.ts";

/** Sends the message of a failed run again. */
export function createRetry(core: ChatCore, modes: RunModeSync, { queue, sendRequest }: Sending) {
  const { store, change } = core;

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

  return async function retry(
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
      queue.backToComposer([message]);
      return false;
    }
    if (!isBusy(core) && !store.get().waiting)
      return queue.settle(message, await sendRequest(message), "retry");
    queue.add(message);
    return true;
  };
}
