import { DEFAULT_PROFILES } from "@app/core/profiles/built-in-profiles";
import type { ProfileRegistry } from "@app/core/profiles/profile-registry";
import type { EventLog } from "@app/shared/log";
import type { Profile } from "@app/shared/persisted/files/profiles";
import type { AuthStatus } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";
import { errorName } from "../../log/error-name.ts";
import type { LoginEntry, Logins } from "../accounts/login-memory.ts";
import { observeAccounts } from "../accounts/wake-port.ts";
import type { WakePort } from "../accounts/wake-port.ts";

type LoginState = AuthStatus["state"];

export interface FreshOption {
  /** Asks the tool anew instead of taking what is known. */
  readonly fresh?: boolean;
}

/** How one account of a provider stands. */
export interface LoginRow {
  readonly profileId: string;
  readonly inUse: boolean;
  readonly state: LoginState;
  /** The check itself went wrong, for the reason that `errorName` names. */
  readonly failed: boolean;
  readonly errorName?: string;
}

/** What the machine's checks need to know of logins. */
export interface LoginPorts {
  /** The login that everybody has of this provider; throws what its check failed with. */
  authStatus(provider: ProviderId, options?: FreshOption): Promise<{ readonly state: LoginState }>;
  /** All accounts of the provider that log in, in the order of the list. */
  providerLogins(provider: ProviderId, options?: FreshOption): Promise<readonly LoginRow[]>;
  /** After a login command has ended. */
  refreshLogin(profile: Profile, code: number | null): Promise<void>;
}

export function createLoginPorts(deps: {
  readonly registry: Pick<ProfileRegistry, "get" | "list" | "inUse">;
  readonly logins: Logins;
  readonly wake: Pick<WakePort, "observe">;
  readonly log: EventLog;
}): LoginPorts {
  const { registry, logins, wake, log } = deps;
  const entryOf = (profile: Profile, { fresh }: FreshOption = {}): Promise<LoginEntry> =>
    fresh ? logins.refresh(profile) : logins.ready(profile);
  return {
    async authStatus(provider, options) {
      const builtIn = DEFAULT_PROFILES.find((profile) => profile.provider === provider);
      if (!builtIn) return { state: "unknown" };
      const { state, error } = await entryOf(await registry.get(builtIn.id), options);
      if (error !== undefined) throw error;
      return { state };
    },

    async providerLogins(provider, options) {
      const [inUse, all] = await Promise.all([registry.inUse(), registry.list()]);
      const asked = all.filter((each) => each.provider === provider && each.mode !== "apiKey");
      return Promise.all(
        asked.map(async (profile) => {
          const { state, error } = await entryOf(profile, options);
          return {
            profileId: profile.id,
            inUse: inUse[provider] === profile.id,
            state,
            failed: error !== undefined,
            ...(error !== undefined && { errorName: errorName(error) }),
          };
        }),
      );
    },

    async refreshLogin(profile, code) {
      await (code === 0 ? logins.confirmLogin(profile) : logins.refresh(profile));
      observeAccounts(wake, log);
    },
  };
}
