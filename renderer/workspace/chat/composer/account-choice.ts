/*
 * Keeps the account, model and effort for the next message in the chat's state. A listing of the
 * accounts runs through `list` into `settle`, which fits the current choice to the new list, and
 * then the run mode is refreshed for the account that results. A choice by the user goes the same
 * way without the listing. Two things are remembered outside the state: whether the user has
 * picked an account, and the latest listing, for which `known` can wait.
 */
import type { IpcData } from "@app/shared/ipc/channels";
import type { Effort } from "@app/shared/runs/run-events";
import { leadProfileId } from "../../../accounts/profile-choice.ts";
import { ipcErrorKey } from "../../../foundation/ipc-error-key.ts";
import type { TranscriptCard } from "../card-kinds.ts";
import type { ChatCore } from "../chat-core.ts";
import type { ChatState } from "../chat-state.ts";
import type { RunModeSync } from "./run-mode-sync.ts";

const tellsOfQuota = (card: TranscriptCard): boolean =>
  card.kind === "rateLimited" || (card.kind === "error" && card.category === "quota");

/** Which account, model and effort the next message goes to. */
export function createAccountChoice(core: ChatCore, modes: RunModeSync) {
  const { bridge, store, change } = core;
  // Set by the first pick and not taken back, so later listings respect it for as long as that
  // account exists.
  let userPicked = false;
  let asking: Promise<boolean> | undefined;

  /** A model of one AI tool means nothing to another. */
  function chosenModel(profiles: ChatState["profiles"], next?: string): Partial<ChatState> {
    const provider = profiles.find(({ id }) => id === next)?.provider;
    // Compares with the account still in the store, so this must run before `profileId` is
    // changed. Between two accounts of one tool the empty object leaves model and effort alone;
    // from one tool to another both are cleared.
    const sameTool = core.providerOf(store.get().profileId) === provider;
    return sameTool ? {} : { model: undefined, effort: undefined };
  }

  function settle({ profiles, lead }: IpcData<"accounts.list">): void {
    const { profileId: chosen, cards } = store.get();
    // In an empty chat where nobody has picked, the account follows the lead. After a pick or the
    // first card it stays, unless it has gone from the list.
    const stays = (userPicked || cards.length > 0) && profiles.some(({ id }) => id === chosen);
    const leading = leadProfileId(profiles, lead);
    const profileId = stays ? chosen : leading;
    change({
      ...chosenModel(profiles, profileId),
      profiles,
      profileId,
      leadProfileId: leading,
    });
  }

  async function list(quiet: boolean): Promise<boolean> {
    const answer = await bridge.invoke("accounts.list", {});
    if (!answer.ok) {
      if (!quiet) change({ errorKey: ipcErrorKey(answer.error) });
      return false;
    }
    settle(answer.data);
    // Comes after `settle`, because the mode belongs to the account chosen there.
    await modes.refreshRunMode(false);
    return true;
  }

  return {
    /** Answers whether the accounts are known. The first answer waits for each AI tool to start. */
    loadProfiles: (quiet: boolean): Promise<boolean> => (asking = list(quiet)),
    /** Waits for that answer, if it is still on its way. */
    async known(): Promise<void> {
      // A list that is already there is good enough, even while a newer one is on its way. Before
      // any listing `asking` is undefined and the wait ends at once.
      if (store.get().profiles.length === 0) await asking;
    },
    async loadBrand(): Promise<void> {
      const answer = await bridge.invoke("app.brand", {});
      if (!answer.ok) return;
      const { models, providerLogos } = answer.data;
      // What the answer leaves out keeps its present value instead of being overwritten with
      // undefined.
      change({ ...(models && { models }), ...(providerLogos && { providerLogos }) });
    },

    selectProfile(id: string): void {
      userPicked = true;
      const { profileId: from, cards, profiles, errorBy } = store.get();
      // The latest card about a used-up quota counts as the one this change of account answers.
      // Without such a card `switched` has no `cardId`.
      const answered = cards.findLast(tellsOfQuota);
      change({
        ...chosenModel(profiles, id),
        profileId: id,
        g1Blocked: undefined,
        ...(errorBy !== undefined && { errorKey: undefined, errorBy: undefined }), // of the other account
        ...(from !== undefined &&
          from !== id && { switched: { from, to: id, ...(answered && { cardId: answered.id }) } }),
      });
      void modes.refreshRunMode(false);
    },
    selectModel: (model?: string) => change({ model }),
    selectEffort: (effort?: Effort) => change({ effort }),

    async agreeG1(): Promise<void> {
      const { g1Blocked, profileId } = store.get();
      // The account whose consent blocked a message comes before the one chosen now, as the two
      // may differ.
      const agreeing = g1Blocked ?? profileId;
      if (agreeing === undefined) return;
      const answer = await bridge.invoke("accounts.agreeG1", { profileId: agreeing });
      if (!answer.ok) return change({ errorKey: ipcErrorKey(answer.error) });
      const g1AgreedAt = answer.data.agreedAt;
      // The profiles are read again after the wait, so a listing that arrived meanwhile is kept
      // and only the one account is altered.
      change({
        g1Blocked: undefined,
        profiles: store
          .get()
          .profiles.map((profile) =>
            profile.id === agreeing ? { ...profile, g1AgreedAt } : profile,
          ),
      });
    },
    // The default is worked out at each call, so it is the account chosen at that moment.
    async loginAgain(profileId = store.get().profileId): Promise<void> {
      if (profileId === undefined) return;
      const answer = await bridge.invoke("setup.login", { profileId });
      if (!answer.ok) change({ errorKey: ipcErrorKey(answer.error) });
    },
  };
}
