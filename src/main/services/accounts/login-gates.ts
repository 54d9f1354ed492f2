import { ProfileError } from "@app/core/profiles/profile-error";
import type { ProfileRegistry } from "@app/core/profiles/profile-registry";
import type { EventLog } from "@app/shared/log";
import type { Profile } from "@app/shared/persisted/files/profiles";
import type { Logins } from "./login-memory.ts";

/** Answers the account that is kept in place of this one, or null. */
export type BlockOf = (profileId: string) => Promise<string | null>;

/** Waits for every account's first login check: the stored duplicates may be a step behind. */
export function blockOfLogins(
  logins: Pick<Logins, "settle" | "blocked">,
  registry: Pick<ProfileRegistry, "list">,
): BlockOf {
  return async (profileId) => {
    await logins.settle(await registry.list());
    const blocked = logins.blocked(await registry.list());
    return Object.hasOwn(blocked, profileId) ? blocked[profileId]! : null;
  };
}

async function refuseDuplicate(blockOf: BlockOf, profileId: string, log: EventLog): Promise<void> {
  const by = await blockOf(profileId);
  if (by === null) return;
  log.warn("profiles.run_refused", { profileId, code: "profile_duplicate" });
  throw new ProfileError("profile_duplicate", profileId, by);
}

/** The accounts as whoever starts a run sees them: a duplicate may not run. */
export function withLoginGate(
  registry: ProfileRegistry,
  logins: Pick<Logins, "settle" | "blocked">,
  log: EventLog,
): ProfileRegistry {
  const blockOf = blockOfLogins(logins, registry);
  return {
    ...registry,
    async checkRun(id) {
      await refuseDuplicate(blockOf, id, log);
      return registry.checkRun(id);
    },
  };
}

/** The last gate before a tool starts, for runs that nobody has checked. */
export function blockGated(
  registry: Pick<ProfileRegistry, "get">,
  blockOf: BlockOf,
  log: EventLog,
): Pick<ProfileRegistry, "get"> {
  return {
    async get(id) {
      await refuseDuplicate(blockOf, id, log);
      return registry.get(id);
    },
  };
}

/** Whether an account could run now, by what is known already. */
export const usableOf =
  (logins: Pick<Logins, "peek" | "blocked">) =>
  (profile: Profile, all: readonly Profile[]): boolean =>
    logins.peek(profile)?.state === "logged_in" && !Object.hasOwn(logins.blocked(all), profile.id);
