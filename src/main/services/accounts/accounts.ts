import { apiKeySecretName } from "@app/core/profiles/api-key";
import { ProfileError } from "@app/core/profiles/profile-error";
import type { ProfileRegistry } from "@app/core/profiles/profile-registry";
import type { ProfileView } from "@app/shared/ipc/accounts";
import type { Handlers } from "@app/shared/ipc/channels";
import type { Logger } from "@app/shared/log";
import type { Profile } from "@app/shared/persisted/files/profiles";
import type { ProviderId } from "@app/shared/runs/run-events";
import type { SecretStore } from "../secrets/secret-store.ts";
import { createAccountHandlers } from "./account-handlers.ts";
import type { Logins } from "./login-memory.ts";
import { createProfileViews, storedKeys } from "./profile-views.ts";
import type { ModelInfoPort } from "./profile-views.ts";
import { createQuotaMarks } from "./quota-marks.ts";
import type { QuotaTimer } from "./quota-marks.ts";
import type { QuotaSnapshots } from "./quota-snapshots.ts";
import { observeAccounts } from "./wake-port.ts";
import type { WakePort } from "./wake-port.ts";

export interface AccountsDeps {
  readonly registry: ProfileRegistry;
  readonly logins: Logins;
  readonly wake: WakePort;
  readonly modelInfo: ModelInfoPort;
  readonly secrets: SecretStore;
  readonly profilesDir: () => string;
  readonly quotaFile: string;
  readonly snapshots: QuotaSnapshots;
  readonly log: Logger;
  /** Something that a screen shows has changed. */
  readonly emit: () => void;
  readonly now?: () => number;
  readonly timer?: QuotaTimer;
}

export interface AccountsService {
  readonly handlers: Handlers<"accounts">;
  /** Waits for the first login check of each account. */
  list(): Promise<readonly ProfileView[]>;
  /** Answers by what is known already. */
  listCached(): Promise<readonly ProfileView[]>;
  /** Null for an account that is not there. */
  get(profileId: string): Promise<Profile | null>;
  /** Whether some account of this provider has its API key. */
  hasKeyProfile(provider: ProviderId): Promise<boolean>;
  /** Checks the logins that are not fresh; answers how many. */
  refreshStale(): Promise<number>;
  /** A run found the account out of quota. */
  markQuota(profileId: string, resetAt?: string): Promise<void>;
  clearQuota(profileId: string): Promise<void>;
  /** A run was refused for its login. */
  markLogin(profileId: string): Promise<void>;
  /** What `clearLogin` needs to know of the time before a run. */
  loginMark(profileId: string): number;
  /** A run went well: the mark that was there when it started is wrong. */
  clearLogin(profileId: string, seen: number): Promise<void>;
  shutdown(): void;
}

/** Logins that are younger are not asked again when the window gets the focus. */
const FOCUS_STALE_MS = 30_000;

export function createAccounts(deps: AccountsDeps): AccountsService {
  const { registry, logins, secrets, wake, snapshots, modelInfo, quotaFile, timer, log } = deps;
  const { now = Date.now, emit: announce } = deps;
  const marks = createQuotaMarks({
    log,
    announce,
    now,
    file: quotaFile,
    ...(timer && { timer }),
  });
  const views = createProfileViews({ registry, logins, secrets, marks, snapshots, modelInfo });
  let isRefreshing = false;

  const observe = (): void => observeAccounts(wake, log);

  const service: AccountsService = {
    handlers: createAccountHandlers({ ...deps, marks, views, announce, observe, now }),
    list: () => views.list(),
    listCached: () => views.listCached(),

    async get(profileId) {
      try {
        return await registry.get(profileId);
      } catch (error) {
        if (error instanceof ProfileError && error.code === "profile_not_found") return null;
        throw error;
      }
    },

    async hasKeyProfile(provider) {
      const [profiles, keys] = await Promise.all([registry.list(), storedKeys(secrets)]);
      return profiles.some(
        (profile) =>
          profile.provider === provider &&
          profile.mode === "apiKey" &&
          keys.has(apiKeySecretName(profile)),
      );
    },

    async refreshStale() {
      if (isRefreshing) return 0;
      isRefreshing = true;
      try {
        const isFresh = (profile: Profile): boolean => {
          const entry = logins.peek(profile);
          return entry !== null && now() - entry.at < FOCUS_STALE_MS;
        };
        const profiles = await registry.list();
        const stale = profiles.filter((each) => each.mode !== "apiKey" && !isFresh(each));
        await Promise.all(stale.map((each) => logins.refresh(each)));
        log.info("accounts_focus_refresh", { checked: stale.length });
        observe();
        return stale.length;
      } finally {
        isRefreshing = false;
      }
    },

    markQuota: (profileId, resetAt) => marks.mark(profileId, resetAt),
    clearQuota: (profileId) => marks.clear(profileId),

    async markLogin(profileId) {
      const { mode } = await registry.get(profileId);
      if (mode === "apiKey") return;
      logins.markLogin(profileId);
      log.info("login_marked", { profileId });
    },
    loginMark: (profileId) => logins.markOf(profileId),
    async clearLogin(profileId, seen) {
      if (!logins.clearMark(profileId, seen)) return;
      log.info("login_mark_cleared", { profileId });
      await logins.refresh(await registry.get(profileId));
    },

    shutdown: () => marks.shutdown(),
  };
  return service;
}
