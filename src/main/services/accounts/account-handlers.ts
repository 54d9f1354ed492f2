/*
 * Answers the page's requests about accounts, from listing and adding them to choosing which one
 * works. The registry holds the accounts, while logins, quota marks, usage snapshots and secrets
 * are kept beside it by profile, so one request may have to touch several of them. Where a handler
 * calls `announce` or `observe`, it does so after its change has gone through, because both make
 * others look at the new state. Every handler passes through `answeringRefusals`, so it may simply
 * throw.
 */
import { apiKeySecretName } from "@app/core/profiles/api-key";
import { isGoogleSubscription } from "@app/core/profiles/built-in-profiles";
import type { ProfileRegistry } from "@app/core/profiles/profile-registry";
import type { Handlers } from "@app/shared/ipc/channels";
import type { Profile } from "@app/shared/persisted/files/profiles";
import type { ProviderId } from "@app/shared/runs/run-events";
import { errorName } from "../../log/error-name.ts";
import type { SecretStore } from "../secrets/secret-store.ts";
import { addAccount, soundApiKey, storeApiKey } from "./add-account.ts";
import type { AddAccountDeps } from "./add-account.ts";
import { blockOfLogins } from "./login-gates.ts";
import type { Logins } from "./login-memory.ts";
import { storedKeys, usable } from "./profile-views.ts";
import type { ProfileViews } from "./profile-views.ts";
import type { QuotaMarks } from "./quota-marks.ts";
import type { QuotaSnapshots } from "./quota-snapshots.ts";
import { accountRefusal, notAllowed, profileFailure } from "./refusal.ts";
import type { WakePort } from "./wake-port.ts";

/**
 * `registry` and `secrets` are left out and declared again with the full types that the handlers
 * need; the whole object can still be passed to `addAccount` and `storeApiKey`.
 */
export interface AccountHandlersDeps extends Omit<AddAccountDeps, "registry" | "secrets"> {
  readonly registry: ProfileRegistry;
  readonly secrets: SecretStore;
  readonly logins: Logins;
  readonly marks: Pick<QuotaMarks, "forget">;
  readonly views: ProfileViews;
  readonly snapshots: Pick<QuotaSnapshots, "refresh" | "forget">;
  readonly wake: WakePort;
  /** Tells the screens. */
  readonly announce: () => void;
  /** Tells the wake plan, without waiting for it. */
  readonly observe: () => void;
  readonly now: () => number;
}

/**
 * An account with an API key has no login to ask about, so login checks and usage refreshes pass
 * it by.
 */
const isChecked = ({ mode }: Profile): boolean => mode !== "apiKey";

export function createAccountHandlers(deps: AccountHandlersDeps): Handlers<"accounts"> {
  const { registry, secrets, logins, marks, views, snapshots, wake, log } = deps;
  const { announce, observe, now } = deps;

  const lead = async (): Promise<{ readonly lead?: ProviderId }> => {
    // Spread into answers: with no lead the field is absent, not null.
    const provider = await registry.lead();
    return provider === null ? {} : { lead: provider };
  };

  // For an account with a key, a stored key counts as being logged in; the key itself is not tried
  // out here.
  const isLoggedIn = async (profile: Profile): Promise<boolean> =>
    isChecked(profile)
      ? (await logins.ensureFresh(profile)).state === "logged_in"
      : (await storedKeys(secrets)).has(apiKeySecretName(profile));

  async function refreshUsage(provider: ProviderId): Promise<void> {
    const all = await registry.list();
    const asked = all.filter((each) => each.provider === provider && isChecked(each));
    // `peek` and `blocked` below answer from what `logins` knows at that moment, so the wait has
    // to come first.
    await logins.settle(asked);
    // Takes the whole list, read again after the wait, and not just `asked`: whether an account is
    // blocked depends on the others.
    const blocked = logins.blocked(await registry.list());
    const ready = asked.filter(
      (each) => logins.peek(each)?.state === "logged_in" && blocked[each.id] === undefined,
    );
    await Promise.all(ready.map((each) => snapshots.refresh(each)));
  }

  /**
   * Where nobody has chosen, the first account of the list works, and a new one may come to stand first:
   * work would go over to it unasked, even to a key that costs money.
   */
  async function keepWhoWorks(provider: ProviderId): Promise<void> {
    // Cached views keep this from waiting for login checks; an account whose login is not known
    // yet is not protected.
    const ready = (await views.listCached()).filter(usable);
    if (ready[0] && (await registry.lead()) === null) await registry.setLead(ready[0].provider);
    const own = ready.find((view) => view.provider === provider);
    // Without a usable account of this provider there is no work that the new one could take over.
    if (!own || provider === "antigravity") return;
    if ((await registry.inUse())[provider] === undefined) await registry.setInUse(own.id);
  }

  return answeringRefusals({
    "accounts.list": async () => {
      // The list is built before `observe`, so the wake plan looks at logins that have been
      // checked.
      const answer = { ...(await lead()), profiles: await views.list() };
      observe();
      return answer;
    },

    "accounts.recheck": async () => {
      const profiles = await registry.list();
      // Asks every login again, however fresh; that is why the cached views are good enough for
      // the answer below.
      await Promise.all(profiles.filter(isChecked).map((each) => logins.refresh(each)));
      observe();
      return { ...(await lead()), profiles: await views.listCached() };
    },

    "accounts.wake.get": () => wake.view(),

    "accounts.wake.setEnabled": async ({ provider, enabled }) => {
      if (provider === "antigravity") throw notAllowed();
      return wake.setEnabled(provider, enabled);
    },

    "accounts.usage.refresh": ({ provider }) => {
      // Not awaited, so the page gets its answer at once. The failure must be caught here, since
      // `answeringRefusals` no longer sees it and it would end as an unhandled rejection.
      refreshUsage(provider).catch((error) =>
        log.warn("accounts_usage_refresh_failed", { provider, name: errorName(error) }),
      );
      return {};
    },

    "accounts.add": async (request) => {
      // Has to run before the account is added: afterwards the new one could already be first in
      // the list and be taken for the one that works.
      await keepWhoWorks(request.provider);
      const profile = await views.one(await addAccount(deps, request));
      announce();
      observe();
      return { profile };
    },

    "accounts.rename": async ({ profileId, label }) => {
      const profile = await views.one(await registry.rename(profileId, label));
      announce();
      return { profile };
    },

    "accounts.forget": async ({ profileId }) => {
      // Comes first: if it rejects, nothing else is cleared. Its result still tells the mode and
      // the folder once the account is gone.
      const profile = await registry.remove(profileId);
      logins.forget(profileId);
      // A leftover mark or snapshot is only logged, so that the key is still deleted and the
      // screens are told.
      const warn = (event: string) => () => log.warn(event, { profileId });
      await marks.forget(profileId).catch(warn("quota_forget_failed"));
      await snapshots.forget(profileId).catch(warn("quota_snapshot_forget_failed"));
      if (profile.mode === "apiKey") await secrets.delete(apiKeySecretName(profile));
      log.info("accounts_forgotten", { profileId, folderKept: profile.folder !== undefined });
      announce();
      observe();
      return {};
    },

    "accounts.agreeG1": async ({ profileId }) => {
      if (!isGoogleSubscription(await registry.get(profileId))) throw notAllowed();
      // One value is both stored and answered, so the page shows exactly what was saved.
      const agreedAt = new Date(now()).toISOString();
      await registry.acknowledgeGoogleNotice(agreedAt);
      log.info("accounts_g1_agreed", { profileId });
      return { agreedAt };
    },

    "accounts.setApiKey": async ({ profileId, key }) => {
      const profile = await registry.get(profileId);
      if (profile.mode !== "apiKey") throw notAllowed();
      // `soundApiKey` runs before anything is stored: a key that it refuses leaves the old one in
      // place. Only the id goes to the log.
      await storeApiKey(deps, profile, soundApiKey(key, profileId));
      log.info("accounts_key_stored", { profileId });
      announce();
      return {};
    },

    "accounts.setModel": async ({ profileId, model }) => {
      const changed = await registry.setModel(profileId, model);
      log.info("accounts_model_set", { profileId, cleared: changed.model === undefined });
      const profile = await views.one(changed);
      announce();
      return { profile };
    },

    "accounts.setInUse": async ({ profileId, lead: leads = false }) => {
      const asked = await registry.get(profileId);
      if (asked.provider === "antigravity") throw notAllowed();
      // This check makes the login fresh, and the search for duplicates below relies on what
      // `logins` knows.
      if (!(await isLoggedIn(asked))) throw accountRefusal("accounts.error.notLoggedIn");
      if ((await blockOfLogins(logins, registry)(profileId)) !== null) {
        log.warn("accounts_in_use_refused", { profileId, code: "profile_duplicate" });
        throw accountRefusal("accounts.error.duplicate");
      }
      const chosen = await registry.setInUse(profileId, leads ? { lead: true } : {});
      log.info("accounts_in_use_set", { profileId, lead: leads });
      const profile = await views.oneCached(chosen);
      const answer = { profile, profiles: await views.listCached(), ...(await lead()) };
      announce();
      return answer;
    },

    "accounts.setLead": async ({ provider }) => {
      const candidates = await views.listCached();
      if (!candidates.some((view) => view.provider === provider && usable(view)))
        throw accountRefusal("setup.fix.login.missing");
      const chosen = await registry.setLead(provider);
      log.info("accounts_lead_set", { provider });
      announce();
      // Read again, since `candidates` was built before the lead changed.
      return { lead: chosen, profiles: await views.listCached() };
    },
  });
}

/** Turns the refusals of the accounts' list into what the page is told, whichever handler meets them. */
function answeringRefusals(handlers: Handlers<"accounts">): Handlers<"accounts"> {
  const answering =
    (handler: (request: never) => unknown) =>
    async (request: never): Promise<unknown> => {
      try {
        // The `await` is needed: a promise returned as it is would reject outside this `try`.
        return await handler(request);
      } catch (error) {
        throw profileFailure(error);
      }
    };
  // `Object.fromEntries` loses the type of each channel, hence the cast; the channel names stay
  // the same.
  return Object.fromEntries(
    Object.entries(handlers).map(([channel, handler]) => [channel, answering(handler)]),
  ) as unknown as Handlers<"accounts">;
}
