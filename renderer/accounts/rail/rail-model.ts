/*
 * Keeps the state behind the rail: accounts, lead, wake data, the last error and the open popup,
 * all in one store. Changes of lead or account go through attempt, which shows them at once, sends
 * the request and then settles or undoes them. Lists from load are let in only when no change was
 * made or is under way since they were asked for. The popup's own logic works on the same store
 * through a getter and the change function.
 */
import type { ProfileView, WakeView } from "@app/shared/ipc/accounts";
import type { IpcAnswer } from "@app/shared/ipc/errors";
import type { ProviderId } from "@app/shared/runs/run-events";
import { ipcErrorKey } from "../../foundation/ipc-error-key.ts";
import { modelFor } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore } from "../../foundation/store.ts";
import { isProfileReady } from "../profile-facts.ts";
import { railPopup, type RailPopupOptions, type RailPopupState } from "./rail-popup-model.ts";
import { railState } from "./rail-state.ts";

export interface RailAccountsState {
  readonly loaded: boolean;
  /** With the changes that are still under way. */
  readonly profiles: readonly ProfileView[];
  readonly lead?: ProviderId;
  readonly wake?: WakeView;
  readonly errorKey?: string;
  readonly popup?: RailPopupState;
}

/**
 * clickLogo needs just the state of a sign, not its words, so keys stand in for texts. The locale
 * is still used, since railState formats a quota's end on the way.
 */
const KEYS_ONLY = { t: (key: string) => key, locale: "vi" };

interface AccountList {
  readonly profiles: readonly ProfileView[];
  readonly lead?: ProviderId;
}

export type RailAccountsModel = ReturnType<typeof createRailAccountsModel>;

export const getRailAccountsModel = (bridge: PageBridge): RailAccountsModel =>
  modelFor(bridge, "rail-accounts", () => createRailAccountsModel(bridge));

export function createRailAccountsModel(bridge: PageBridge) {
  const store = createStore<RailAccountsState>({ loaded: false, profiles: [] });
  const change = (part: Partial<RailAccountsState>) => store.set((s) => ({ ...s, ...part }));
  /** Changes are shown before they are answered; each has a number. */
  let changes = 0;
  // Requests without an answer yet; while there are any, load discards its lists.
  let inFlight = 0;
  // Number of the newest change while it has no answer; a refusal may put the lead back only if it
  // belongs to that change.
  let waiting: number | undefined;
  // Remembers that the last list failed, so that the next good one clears that error but leaves
  // the error of a refused change.
  let listFailed = false;
  const popup = railPopup(bridge, () => store.get().popup, change);

  async function loadWake(): Promise<void> {
    const wake = await bridge.invoke("accounts.wake.get", {});
    if (wake.ok) change({ wake: wake.data });
  }

  async function load(): Promise<void> {
    const asked = changes;
    // Not awaited: wake data arrives by itself and is kept even when the list is dropped.
    void loadWake();
    const answer = await bridge.invoke("accounts.list", {});
    if (!answer.ok) {
      listFailed = true;
      return change({ errorKey: ipcErrorKey(answer.error) });
    }
    // If the count was 3 when the list was asked for and a pick has made it 4, the list may
    // predate the pick and would undo it on the screen.
    if (asked !== changes || inFlight > 0) return; // the change brings a newer list
    const { profiles, lead } = answer.data;
    // A refused change stays on the screen until the person does something else.
    change({ loaded: true, profiles, lead, ...(listFailed && { errorKey: undefined }) });
    listFailed = false;
  }

  /** Shows a change at once, and takes it back when it is refused. */
  async function attempt(
    shown: Pick<RailAccountsState, "lead"> & Partial<AccountList>,
    request: () => Promise<IpcAnswer<AccountList>>,
    undone: (before: RailAccountsState) => Partial<RailAccountsState> = () => ({}),
  ): Promise<void> {
    // Taken before the change is shown. It includes earlier changes that are still unanswered, so
    // undoing goes back one step and not to the last confirmed list.
    const before = store.get();
    const number = (changes += 1);
    waiting = number;
    inFlight += 1;
    // A hover timer still running would open the popup again right after the next line closes it.
    popup.cancelHover();
    change({ ...shown, popup: undefined, errorKey: undefined });
    const answer = await request();
    // Must come down before the load below, which would otherwise throw its own list away.
    inFlight -= 1;
    if (!answer.ok) {
      const newest = waiting === number;
      if (newest) waiting = undefined;
      change({
        ...(newest && { lead: before.lead }),
        ...undone(before),
        errorKey: ipcErrorKey(answer.error),
      });
      if (inFlight === 0) await load(); // lists that came meanwhile were let go
      return;
    }
    // A later change is already on the screen, and this answer does not know of it.
    if (changes !== number) return;
    waiting = undefined;
    change({ profiles: answer.data.profiles, lead: answer.data.lead });
  }

  const makeLead = (provider: ProviderId): Promise<void> =>
    attempt({ lead: provider }, () => bridge.invoke("accounts.setLead", { provider }));

  return {
    store,
    load,
    attach(page: Document = document) {
      const stopListening = bridge.onEvent(({ event }) => {
        if (event.kind === "logins" || event.kind === "usage" || event.kind === "wake") void load();
      });
      const letGo = popup.attach(page);
      return () => {
        stopListening();
        letGo();
      };
    },

    ...popup.actions,
    async clickLogo(provider: ProviderId, options?: RailPopupOptions): Promise<void> {
      const { profiles, lead, popup: open } = store.get();
      const logo = railState(profiles, lead, KEYS_ONLY).logos.find((l) => l.provider === provider);
      // "ready" means able to work but not leading, so one press gives it the lead; in the other
      // states the press is about the popup.
      if (logo?.state === "ready") return makeLead(provider);
      // One that the pointer or the focus had opened is kept open by the press.
      if (open?.pinned && open.provider === provider) popup.actions.close();
      else popup.actions.openFor(provider, true, options);
    },

    makeLead,
    /** Takes an account into use, and its AI as the lead. */
    async pick(profileId: string): Promise<void> {
      const { profiles } = store.get();
      const picked = profiles.find(({ id }) => id === profileId);
      if (!picked || !isProfileReady(picked) || picked.provider === "antigravity") return;
      const { provider } = picked;
      // Reads the store anew at each call and touches one provider's flags, so an undo keeps what
      // has happened to the other providers meanwhile.
      const withUse = (inUse: (profile: ProfileView) => boolean) =>
        store
          .get()
          .profiles.map((profile) =>
            profile.provider === provider ? { ...profile, inUse: inUse(profile) } : profile,
          );
      await attempt(
        { lead: provider, profiles: withUse(({ id }) => id === profileId) },
        () => bridge.invoke("accounts.setInUse", { profileId, lead: true }),
        (before) => {
          // If another account of this provider was picked since, that pick stands and nothing is
          // put back.
          const stillPicked = store.get().profiles.some((p) => p.id === profileId && p.inUse);
          if (!stillPicked) return {};
          const used = new Set(before.profiles.filter((p) => p.inUse).map(({ id }) => id));
          return { profiles: withUse(({ id }) => used.has(id)) };
        },
      );
    },
    // Nothing is shown in advance here; a "logins" event makes the attached model load the list
    // again.
    async login(profileId: string): Promise<void> {
      popup.actions.close();
      change({ errorKey: undefined });
      const answer = await bridge.invoke("setup.login", { profileId });
      if (!answer.ok) change({ errorKey: ipcErrorKey(answer.error) });
    },
  };
}
