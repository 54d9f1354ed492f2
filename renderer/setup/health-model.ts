/*
 * Builds the model behind the setup screen: a store of HealthState and the actions that change it
 * by way of bridge calls. Loading asks for checks, accounts and brand links at once and merges
 * what succeeded. Installs and sign-ins first put a question into `consent`, and only the answer
 * to it in `confirm` starts them. What happens afterwards arrives as bridge events, which `attach`
 * passes to the install follower; that one writes to the same store, so `attach` has to be called
 * for the screen to follow along.
 */
import type { IpcError } from "@app/shared/ipc/errors";
import { isSetupInstallAnswer, type InstallableItem } from "@app/shared/ipc/setup";
import type { ProviderId } from "@app/shared/runs/run-events";
import { AI_PROVIDERS, isProfileReady } from "../accounts/profile-facts.ts";
import { ipcErrorKey } from "../foundation/ipc-error-key.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import { createStore } from "../foundation/store.ts";
import { createRepeatCounter, noticeFromIpcError } from "../notices/notice-record.ts";
import { INITIAL_HEALTH, type HealthState } from "./health-state.ts";
import { createInstallFollower, PAGE_TIMERS, type Timers } from "./install-follower.ts";
import { setupAll } from "./setup-all.ts";

export interface HealthOptions {
  /** Tells when the user comes back to the window; answers how to stop. */
  readonly onFocus?: (callback: () => void) => () => void;
  readonly timers?: Timers;
}

function onWindowFocus(callback: () => void): () => void {
  window.addEventListener("focus", callback);
  return () => window.removeEventListener("focus", callback);
}

export type HealthModel = ReturnType<typeof createHealthModel>;

/** What this computer has and lacks for an AI to work on it, and the ways to get the rest. */
export function createHealthModel(
  bridge: PageBridge,
  { onFocus = onWindowFocus, timers = PAGE_TIMERS }: HealthOptions = {},
) {
  const store = createStore<HealthState>(INITIAL_HEALTH);
  // Merges into the current state: a key given as undefined clears the field, a key left out keeps
  // its value.
  const change = (part: Partial<HealthState>) => store.set((state) => ({ ...state, ...part }));
  // Called without a key, it clears the error and the notice together, which is all that
  // `dismissNotice` needs.
  const fail = (errorKey?: string) => change({ errorKey, notice: undefined });
  const refuse = (error: IpcError) => fail(ipcErrorKey(error));
  const repeats = createRepeatCounter();
  const installs = createInstallFollower(bridge, store, timers);

  async function load(): Promise<void> {
    // Has to be asked for before the requests go out. The function it answers gets the reply
    // later, and its result is stored instead of the raw list.
    const takeAll = installs.takeAll();
    const [checks, accounts, brand] = await Promise.all([
      bridge.invoke("setup.check", {}),
      bridge.invoke("accounts.list", {}),
      bridge.invoke("app.brand", {}),
    ]);
    // Applies even when the checks fail: `loaded` turns true so that the screen stops saying it is
    // loading, and a failed accounts or brand answer keeps the earlier profiles or plans.
    const known: Partial<HealthState> = {
      loaded: true,
      ...(accounts.ok && { profiles: accounts.data.profiles }),
      ...(brand.ok && { plans: plansOf(brand.data.urls) }),
    };
    if (checks.ok) {
      repeats.succeeded("health.load");
      const newest = takeAll(checks.data.checks);
      return change({ ...known, checks: newest, errorKey: undefined, notice: undefined });
    }
    const { error } = checks;
    const notice = noticeFromIpcError(repeats, "health.load", error);
    change({ ...known, errorKey: ipcErrorKey(error), notice });
  }

  /** Starts an install that the user has agreed to; answers whether it runs. */
  async function install(item: InstallableItem): Promise<boolean> {
    // True means only that the start was accepted; the end comes later as a setup event. An answer
    // of an unexpected shape counts as a failure.
    const answer = await bridge.invoke("setup.install", { item, consent: true });
    if (!answer.ok) refuse(answer.error);
    else if (!isSetupInstallAnswer(answer.data)) fail("ui.health.install.answerInvalid");
    else return true;
    return false;
  }

  return {
    store,
    load,
    dismissNotice: () => fail(),
    async recheck(): Promise<void> {
      // The answer is not looked at, so the load follows a refused recheck too.
      await bridge.invoke("accounts.recheck", {});
      await load();
    },
    attach() {
      const stopListening = bridge.onEvent(({ event }) => {
        if (event.kind === "logins") void load();
        if (event.kind === "setup") installs.apply(event);
      });
      const stopFocus = onFocus(() => void installs.onReturn());
      // Whoever attaches owns this function and has to call it, or the event and focus listeners
      // stay.
      return () => {
        stopListening();
        stopFocus();
      };
    },

    async askInstall(item: InstallableItem): Promise<void> {
      const plan = await bridge.invoke("setup.installPlan", { item });
      if (!plan.ok) return refuse(plan.error);
      change({
        needsAccount: undefined,
        errorKey: undefined,
        notice: undefined,
        consent: { kind: "install", item, ...plan.data },
      });
    },

    async askLogin(provider: ProviderId): Promise<void> {
      const own = store.get().profiles.filter((profile) => profile.provider === provider);
      const waiting = own.filter((p) => !isProfileReady(p) && p.mode !== "apiKey");
      // Prefers an account that still waits for its sign-in and is in use, then any that waits,
      // then the first one. With A ready, B waiting and C waiting and in use, C is taken; without
      // C it is B, and with A alone it is A.
      const profileId = (waiting.find(({ inUse }) => inUse) ?? waiting[0] ?? own[0])?.id;
      if (profileId === undefined) return change({ consent: undefined, needsAccount: provider });
      const consent = { kind: "login", provider, profileId } as const;
      change({ needsAccount: undefined, errorKey: undefined, notice: undefined, consent });
      const plan = await bridge.invoke("setup.loginPlan", { profileId });
      // Compared by identity: the question may have been cancelled, answered or replaced during
      // the call, and a late plan must not open it again. If the plan fails, the question stays
      // without its command.
      if (plan.ok && store.get().consent === consent)
        change({ consent: { ...consent, display: plan.data.display } });
    },

    /** The yes to the question that is open. */
    async confirm(): Promise<void> {
      const { consent } = store.get();
      if (!consent) return;
      // Cleared before the call, so a second press finds no question and starts nothing.
      change({ consent: undefined });
      if (consent.kind === "install") {
        await install(consent.item);
        return;
      }
      const answer = await bridge.invoke("setup.login", { profileId: consent.profileId });
      if (!answer.ok) refuse(answer.error);
    },
    cancel: () => change({ consent: undefined, needsAccount: undefined }),

    async openPlan(provider: ProviderId): Promise<void> {
      const url = store.get().plans[provider];
      if (url) await bridge.invoke("app.openExternal", { url });
    },

    onReturn: installs.onReturn,

    async cancelInstall(item: InstallableItem): Promise<void> {
      const answer = await bridge.invoke("setup.cancel", { item });
      if (!answer.ok) return refuse(answer.error);
      if (answer.data.result === "partly") fail("ui.health.install.cancelPartly");
      // Nothing runs that could report an end, so the follower takes the item off its lists and
      // releases whoever waits for it.
      if (answer.data.result === "not_running") installs.giveUp(item);
    },
    setupAll: setupAll(bridge, store, installs, install),
  };
}

/**
 * Looks up `plan_` plus the provider's name for each provider. A missing or empty link leaves the
 * provider out, and `openPlan` then does nothing.
 */
const plansOf = (urls: Readonly<Record<string, string>>): HealthState["plans"] =>
  Object.fromEntries(
    AI_PROVIDERS.flatMap((provider) => {
      const url = urls[`plan_${provider}`];
      return url ? [[provider, url]] : [];
    }),
  );
