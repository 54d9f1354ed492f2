import type { Profile, ProfileState } from "@app/shared/persisted/files/profiles";

/** From a duplicate account to the one that is kept in its place. */
export type BlockedProfiles = Readonly<Record<string, string>>;

function mayBlock(a: Profile | undefined, b: Profile | undefined): boolean {
  return (
    a !== undefined &&
    b !== undefined &&
    a.id !== b.id &&
    a.provider === b.provider &&
    a.provider !== "antigravity" &&
    a.mode === "login" &&
    b.mode === "login"
  );
}

/** What of the map still makes sense: logins of one tool, each pointing at one that is not blocked. */
export function cleanBlocked(state: ProfileState, map: BlockedProfiles): BlockedProfiles {
  const byId = new Map(state.profiles.map((profile) => [profile.id, profile]));
  const sound = Object.entries(map).filter(([id, by]) => mayBlock(byId.get(id), byId.get(by)));
  const blocked = new Set(sound.map(([id]) => id));
  return Object.fromEntries(sound.filter(([, by]) => !blocked.has(by)));
}

/** The state with this map, or without one when it is empty. */
export function withBlocked(state: ProfileState, blocked: BlockedProfiles): ProfileState {
  const { blocked: _old, ...rest } = state;
  return Object.keys(blocked).length > 0 ? { ...rest, blocked } : rest;
}
