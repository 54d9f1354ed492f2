import type { BlockedProfiles } from "@app/core/profiles/duplicate-profiles";
import type { Profile } from "@app/shared/persisted/files/profiles";

/** From each duplicate to the account that is kept in its place: ids only, never an address. */
export type BlockMap = BlockedProfiles;

/** Only these can be one account added twice. */
export const grouped = ({ mode, provider }: Pick<Profile, "mode" | "provider">): boolean =>
  mode === "login" && provider !== "antigravity";

export function sameMap(a: BlockMap, b: BlockMap): boolean {
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => Object.hasOwn(b, key) && a[key] === b[key])
  );
}

/** Which accounts are the same login added twice. The one that was added first is kept. */
export function decideBlocked(
  profiles: readonly Profile[],
  seen: ReadonlyMap<string, string>,
): BlockMap {
  const groups = new Map<string, Profile[]>();
  for (const profile of profiles) {
    const email = seen.get(profile.id)?.trim().toLowerCase();
    if (!grouped(profile) || !email) continue;
    const key = `${profile.provider}\n${email}`;
    groups.set(key, [...(groups.get(key) ?? []), profile]);
  }
  return Object.fromEntries(
    Array.from(groups.values()).flatMap((group) => {
      const [kept, ...others] = group.toSorted(byAge);
      return others.map((other) => [other.id, kept!.id]);
    }),
  );
}

function byAge(a: Profile, b: Profile): number {
  const [first, second] = [addedAt(a), addedAt(b)];
  return first === second ? 0 : first - second;
}

function addedAt({ createdAt }: Profile): number {
  const time = Date.parse(createdAt);
  return Number.isNaN(time) ? Number.POSITIVE_INFINITY : time;
}
