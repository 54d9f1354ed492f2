/*
 * Adds the three built-in accounts to what a profile store loads and takes them out again before
 * it saves, so that the stored state holds only accounts that differ from them. withDefaultsStore
 * wraps another store for this: loading passes through withDefaults, saving through
 * withoutDefaults, and an update through both, around the caller's change.
 */
import type { Profile, ProfileState } from "@app/shared/persisted/files/profiles";
import type { ProfileStore } from "./profile-store.ts";

/**
 * Fixed, because isUnchanged compares this field too: a varying date would make an untouched
 * account look edited.
 */
const createdAt = "1970-01-01T00:00:00.000Z";

/** Accounts that everybody has: each tool's own login on this computer. */
export const DEFAULT_PROFILES: readonly Profile[] = [
  { id: "claude:default", provider: "claude", label: "default", mode: "login", createdAt },
  { id: "codex:default", provider: "codex", label: "default", mode: "login", createdAt },
  {
    id: "antigravity:subscription",
    provider: "antigravity",
    label: "subscription",
    mode: "subscription",
    createdAt,
  },
];

export const BUILT_IN_PROFILE_IDS: ReadonlySet<string> = new Set(
  DEFAULT_PROFILES.map(({ id }) => id),
);

export const EMPTY_PROFILE_STATE: ProfileState = {
  version: 1,
  profiles: [],
  projectProfiles: {},
  roleProfiles: {},
};

export const isGoogleSubscription = (profile: Pick<Profile, "provider" | "mode">): boolean =>
  profile.provider === "antigravity" && profile.mode === "subscription";

export function withDefaults(state: ProfileState | null): ProfileState {
  const { profiles } = state ?? EMPTY_PROFILE_STATE;
  // Accounts are matched by id, but the Google subscription also counts as present when a stored
  // account with another id has that provider and mode.
  const missing = DEFAULT_PROFILES.filter(
    (builtIn) =>
      !profiles.some(({ id }) => id === builtIn.id) &&
      !(isGoogleSubscription(builtIn) && profiles.some(isGoogleSubscription)),
  );
  return { ...(state ?? EMPTY_PROFILE_STATE), profiles: [...profiles, ...missing] };
}

function isUnchanged(profile: Profile): boolean {
  const builtIn = DEFAULT_PROFILES.find(({ id }) => id === profile.id);
  if (!builtIn) return false;
  const { model: _model, ...rest } = profile;
  // The keys of both sides are compared, so a field that was added or is lacking counts as a
  // change as well.
  const keys = new Set([...Object.keys(rest), ...Object.keys(builtIn)]) as Set<keyof typeof rest>;
  return Array.from(keys).every((key) => rest[key] === builtIn[key]);
}

const withoutDefaults = (state: ProfileState): ProfileState => ({
  ...state,
  profiles: state.profiles.filter((profile) => !isUnchanged(profile)),
});

/** Shows the built-in accounts, and keeps them out of the file as long as nothing about them changed. */
export function withDefaultsStore(inner: ProfileStore): ProfileStore {
  return {
    load: async () => withDefaults(await inner.load()),
    save: (state) => inner.save(withoutDefaults(state)),
    ...(inner.update && {
      update: (change) =>
        inner.update!((current) => {
          const next = change(withDefaults(current));
          // A null answer, which means nothing to save, is passed on as it is.
          return next && withoutDefaults(next);
        }),
    }),
  };
}
