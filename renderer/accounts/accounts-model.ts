/*
 * Keeps the state of the accounts page in one store and changes it as bridge answers and events
 * arrive. The load function fetches the list and then the wake data, and attach makes it run again
 * after events that may touch an account. The actions here and those from accountForms share a few
 * helpers: a refusal goes through fail, which sets the error, and done writes a change and clears
 * the error with it.
 */
import type { ProfileView, WakeView } from "@app/shared/ipc/accounts";
import type { IpcError } from "@app/shared/ipc/errors";
import type { AppEvent } from "@app/shared/ipc/events";
import type { ProviderId } from "@app/shared/runs/run-events";
import { ipcErrorKey } from "../foundation/ipc-error-key.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import { createStore } from "../foundation/store.ts";
import { revealSection } from "../navigation/section-reveal.ts";
import { accountForms } from "./account-forms.ts";
import { AI_PROVIDERS, isProfileReady } from "./profile-facts.ts";

export interface AccountsState {
  /** A list has arrived. */
  readonly loaded: boolean;
  readonly profiles: readonly ProfileView[];
  readonly lead?: ProviderId;
  readonly wake?: WakeView;
  readonly errorKey?: string;
  /** The account that could not be taken into use, because another one is the same. */
  readonly errorProfile?: string;
  /** The account that could not sign in, because its AI tool is not installed. */
  readonly loginMissing?: string;
  /** The account whose removal waits for a yes. */
  readonly forgetting?: string;
}

/** What may have changed an account's login, its usage or its early start. */
const changesAccounts = (event: AppEvent): boolean =>
  event.kind === "usage" ||
  event.kind === "wake" ||
  event.kind === "logins" ||
  (event.kind === "setup" && event.item.startsWith("login_") && event.phase !== "started");

export type AccountsModel = ReturnType<typeof createAccountsModel>;

export function createAccountsModel(bridge: PageBridge) {
  const store = createStore<AccountsState>({ loaded: false, profiles: [] });
  const change = (part: Partial<AccountsState>) => store.set((state) => ({ ...state, ...part }));
  // Drops errorProfile as well, so whoever wants to name an account must set it after this has
  // run.
  const fail = (errorKey?: string) => change({ errorKey, errorProfile: undefined });
  const done = (part: Partial<AccountsState>) =>
    change({ ...part, errorKey: undefined, errorProfile: undefined });
  // The number of the newest load; an answer belonging to an older one is dropped.
  let loads = 0;
  // The key that the last failed load has shown, so that a later good load can take back its own
  // error and leave those of other actions.
  let listError: string | undefined;

  function refuse(error: IpcError): false {
    fail(ipcErrorKey(error));
    return false;
  }

  function upsert(profile: ProfileView): true {
    const { profiles } = store.get();
    // A known profile is replaced where it stands, which keeps the order of the list; a new one
    // goes to the end.
    const known = profiles.some(({ id }) => id === profile.id);
    done({
      profiles: known
        ? profiles.map((other) => (other.id === profile.id ? profile : other))
        : [...profiles, profile],
    });
    return true;
  }

  // An unknown id leaves the profiles as they are but still clears the error.
  const patch = (id: string, part: Partial<ProfileView>) =>
    done({
      profiles: store
        .get()
        .profiles.map((profile) => (profile.id === id ? { ...profile, ...part } : profile)),
    });

  async function load(): Promise<void> {
    const number = (loads += 1);
    const answer = await bridge.invoke("accounts.list", {});
    // Two events in quick succession start loads 1 and 2. If answer 1 comes last, 1 no longer
    // equals loads, which is 2, and the older list cannot overwrite the newer one.
    if (number !== loads) return;
    if (!answer.ok) {
      listError = ipcErrorKey(answer.error);
      return fail(listError);
    }
    const { profiles, lead } = answer.data;
    // Once the new list shows this account as ready, the note about its missing AI tool goes.
    const missing = profiles.find(({ id }) => id === store.get().loginMissing);
    change({
      loaded: true,
      profiles,
      lead,
      ...(missing && isProfileReady(missing) && { loginMissing: undefined }),
      // Any other refusal stays until the person does something else.
      ...(store.get().errorKey === listError && { errorKey: undefined }),
    });
    // Asked for after the list is stored, so the accounts need not wait for it. A failure here
    // shows no error and leaves the earlier wake data in place.
    const wake = await bridge.invoke("accounts.wake.get", {});
    if (wake.ok) change({ wake: wake.data });
    revealSection("antigravity");
  }

  /** Starts the AI tool's own login; the waiting dialog takes over from here. */
  async function login(profileId: string): Promise<void> {
    change({ loginMissing: undefined });
    const answer = await bridge.invoke("setup.login", { profileId });
    if (answer.ok) return;
    // A missing tool is kept as the account's id instead of an error key, and done clears any
    // earlier error. The id stays until a load finds the account ready or another login starts.
    if (answer.error.key === "setup.fix.login.cli_missing") done({ loginMissing: profileId });
    else refuse(answer.error);
  }

  return {
    store,
    load,
    // Does not load the list itself. The refresh calls are not awaited; a usage event is what
    // brings their figures in, through load.
    attach() {
      for (const provider of AI_PROVIDERS)
        void bridge.invoke("accounts.usage.refresh", { provider });
      return bridge.onEvent(({ event }) => {
        if (changesAccounts(event)) void load();
      });
    },

    login,
    ...accountForms({ bridge, fail, refuse, upsert, patch, login }),

    askForget: (forgetting: string) => change({ forgetting }),
    cancelForget: () => change({ forgetting: undefined }),
    async confirmForget(): Promise<void> {
      const { forgetting: profileId } = store.get();
      if (profileId === undefined) return;
      // Cleared before the call goes out, so a second yes meanwhile finds no id and sends nothing.
      change({ forgetting: undefined });
      const answer = await bridge.invoke("accounts.forget", { profileId });
      if (!answer.ok) return void refuse(answer.error);
      // Reads the store again after the wait, so changes made in the meantime are not undone.
      change({ profiles: store.get().profiles.filter(({ id }) => id !== profileId) });
    },

    async agreeG1(profileId: string): Promise<void> {
      const answer = await bridge.invoke("accounts.agreeG1", { profileId });
      if (answer.ok) patch(profileId, { g1AgreedAt: answer.data.agreedAt });
      else refuse(answer.error);
    },

    async setInUse(profileId: string): Promise<void> {
      const answer = await bridge.invoke("accounts.setInUse", { profileId });
      if (!answer.ok) {
        refuse(answer.error);
        if (answer.error.key !== "accounts.error.duplicate") return;
        // Must follow refuse, whose fail clears errorProfile. The load after it leaves the
        // duplicate error standing, unless an earlier failed load had shown that very key.
        change({ errorProfile: profileId });
        return load(); // it names the account that is the same
      }
      const { profile: chosen, lead } = answer.data;
      // One account per provider is in use: choosing claude:spare sets inUse to false on
      // claude:default and leaves the codex accounts untouched.
      done({
        lead,
        profiles: store
          .get()
          .profiles.map((profile) =>
            profile.provider === chosen.provider
              ? { ...profile, inUse: profile.id === chosen.id }
              : profile,
          ),
      });
    },

    async makeLead(provider: ProviderId): Promise<void> {
      const answer = await bridge.invoke("accounts.setLead", { provider });
      if (!answer.ok) return void refuse(answer.error);
      done({ profiles: answer.data.profiles, lead: answer.data.lead });
    },

    async setWakeEnabled(provider: ProviderId, enabled: boolean): Promise<void> {
      const answer = await bridge.invoke("accounts.wake.setEnabled", { provider, enabled });
      if (answer.ok) done({ wake: answer.data });
      else refuse(answer.error);
    },
  };
}
