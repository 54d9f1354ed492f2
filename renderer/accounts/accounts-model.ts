import type { ProfileView, WakeView } from "@app/shared/ipc/accounts";
import { checkApiKey } from "@app/shared/check-api-key";
import type { IpcError } from "@app/shared/ipc/errors";
import type { AppEvent } from "@app/shared/ipc/events";
import type { ProfileMode } from "@app/shared/runs/error-cards";
import type { ProviderId } from "@app/shared/runs/run-events";
import { ipcErrorKey } from "../foundation/ipc-error-key.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import { createStore } from "../foundation/store.ts";
import { revealSection } from "../navigation/section-reveal.ts";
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

/** How an account of each AI can be used; the first is offered first. */
export const ACCOUNT_MODES: Readonly<Record<ProviderId, readonly ProfileMode[]>> = {
  claude: ["login", "apiKey"],
  codex: ["login", "apiKey"],
  antigravity: ["subscription", "apiKey"],
};

export const ACCOUNT_LABEL_MAX = 200;

const API_KEY_ERROR_KEYS = {
  api_key_empty: "ui.accounts.keyEmpty",
  api_key_whitespace: "ui.accounts.keyWhitespace",
  api_key_too_long: "ui.accounts.keyTooLong",
} as const;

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
  const fail = (errorKey?: string) => change({ errorKey, errorProfile: undefined });
  const done = (part: Partial<AccountsState>) =>
    change({ ...part, errorKey: undefined, errorProfile: undefined });
  let loads = 0;
  let listError: string | undefined;

  function refuse(error: IpcError): false {
    fail(ipcErrorKey(error));
    return false;
  }

  function upsert(profile: ProfileView): true {
    const { profiles } = store.get();
    const known = profiles.some(({ id }) => id === profile.id);
    done({
      profiles: known
        ? profiles.map((other) => (other.id === profile.id ? profile : other))
        : [...profiles, profile],
    });
    return true;
  }

  const patch = (id: string, part: Partial<ProfileView>) =>
    done({
      profiles: store
        .get()
        .profiles.map((profile) => (profile.id === id ? { ...profile, ...part } : profile)),
    });

  /** The name as it is kept; a name that won't do is told. */
  function checkedLabel(raw: string): string | undefined {
    const label = raw.trim();
    if (label !== "" && label.length <= ACCOUNT_LABEL_MAX) return label;
    fail("ui.accounts.labelInvalid");
    return undefined;
  }

  function checkedKey(raw: string): string | undefined {
    const check = checkApiKey(raw);
    if (check.ok) return check.key;
    fail(API_KEY_ERROR_KEYS[check.code]);
    return undefined;
  }

  async function load(): Promise<void> {
    const number = (loads += 1);
    const answer = await bridge.invoke("accounts.list", {});
    if (number !== loads) return;
    if (!answer.ok) {
      listError = ipcErrorKey(answer.error);
      return fail(listError);
    }
    const { profiles, lead } = answer.data;
    const missing = profiles.find(({ id }) => id === store.get().loginMissing);
    change({
      loaded: true,
      profiles,
      lead,
      ...(missing && isProfileReady(missing) && { loginMissing: undefined }),
      // Any other refusal stays until the person does something else.
      ...(store.get().errorKey === listError && { errorKey: undefined }),
    });
    const wake = await bridge.invoke("accounts.wake.get", {});
    if (wake.ok) change({ wake: wake.data });
    revealSection("antigravity");
  }

  /** Starts the AI tool's own login; the waiting dialog takes over from here. */
  async function login(profileId: string): Promise<void> {
    change({ loginMissing: undefined });
    const answer = await bridge.invoke("setup.login", { profileId });
    if (answer.ok) return;
    if (answer.error.key === "setup.fix.login.cli_missing") done({ loginMissing: profileId });
    else refuse(answer.error);
  }

  return {
    store,
    load,
    attach() {
      for (const provider of AI_PROVIDERS)
        void bridge.invoke("accounts.usage.refresh", { provider });
      return bridge.onEvent(({ event }) => {
        if (changesAccounts(event)) void load();
      });
    },

    /** Answers, like every action of a form, whether the form is done with. */
    async add(
      provider: ProviderId,
      mode: ProfileMode,
      rawLabel: string,
      rawKey = "",
    ): Promise<boolean> {
      const label = checkedLabel(rawLabel);
      if (label === undefined) return false;
      if (!ACCOUNT_MODES[provider].includes(mode)) {
        fail("ui.error.invalid_request");
        return false;
      }
      const withKey = mode === "apiKey" && provider !== "antigravity";
      const key = withKey ? checkedKey(rawKey) : undefined;
      if (withKey && key === undefined) return false;
      const answer = await bridge.invoke("accounts.add", {
        provider,
        mode,
        label,
        ...(key !== undefined && { key }),
      });
      if (!answer.ok) return refuse(answer.error);
      const { profile } = answer.data;
      upsert(profile);
      if (mode !== "apiKey") await login(profile.id);
      return true;
    },

    login,

    async rename(profileId: string, rawLabel: string): Promise<boolean> {
      const label = checkedLabel(rawLabel);
      if (label === undefined) return false;
      const answer = await bridge.invoke("accounts.rename", { profileId, label });
      return answer.ok ? upsert(answer.data.profile) : refuse(answer.error);
    },

    askForget: (forgetting: string) => change({ forgetting }),
    cancelForget: () => change({ forgetting: undefined }),
    async confirmForget(): Promise<void> {
      const { forgetting: profileId } = store.get();
      if (profileId === undefined) return;
      change({ forgetting: undefined });
      const answer = await bridge.invoke("accounts.forget", { profileId });
      if (!answer.ok) return void refuse(answer.error);
      change({ profiles: store.get().profiles.filter(({ id }) => id !== profileId) });
    },

    async agreeG1(profileId: string): Promise<void> {
      const answer = await bridge.invoke("accounts.agreeG1", { profileId });
      if (answer.ok) patch(profileId, { g1AgreedAt: answer.data.agreedAt });
      else refuse(answer.error);
    },

    async setApiKey(profileId: string, rawKey: string): Promise<boolean> {
      const key = checkedKey(rawKey);
      if (key === undefined) return false;
      const answer = await bridge.invoke("accounts.setApiKey", { profileId, key });
      if (!answer.ok) return refuse(answer.error);
      patch(profileId, { hasApiKey: true, loginState: "logged_in" });
      return true;
    },

    /** Without a name, the AI tool's own default again. */
    async setModel(profileId: string, model: string): Promise<boolean> {
      const answer = await bridge.invoke("accounts.setModel", {
        profileId,
        model: model.trim() || null,
      });
      return answer.ok ? upsert(answer.data.profile) : refuse(answer.error);
    },

    async setInUse(profileId: string): Promise<void> {
      const answer = await bridge.invoke("accounts.setInUse", { profileId });
      if (!answer.ok) {
        refuse(answer.error);
        if (answer.error.key !== "accounts.error.duplicate") return;
        change({ errorProfile: profileId });
        return load(); // it names the account that is the same
      }
      const { profile: chosen, lead } = answer.data;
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
