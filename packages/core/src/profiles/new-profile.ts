import type { Profile, ProfileState } from "@app/shared/persisted/files/profiles";
import { isRunModelName } from "@app/shared/runs/model-labels";
import type { ProviderId } from "@app/shared/runs/run-events";
import { BUILT_IN_PROFILE_IDS, isGoogleSubscription } from "./built-in-profiles.ts";
import { ProfileError } from "./profile-error.ts";

export interface NewProfile {
  readonly provider: ProviderId;
  readonly label: string;
  readonly mode: Profile["mode"];
  /** Made by the caller. */
  readonly folder?: string;
  readonly model?: string;
}

/** The trimmed model name; refused when it is none. */
export function modelNameOf(model: string, profileId?: string): string {
  if (!isRunModelName(model)) throw new ProfileError("invalid_model", profileId);
  return model.trim();
}

export function validModeAndFolder({
  provider,
  mode,
  folder,
}: Pick<NewProfile, "provider" | "mode" | "folder">): boolean {
  if (mode === "subscription") return provider === "antigravity" && folder === undefined;
  if (mode === "login" && provider === "antigravity") return false;
  return folder !== undefined && folder.trim() !== "";
}

/** What can be said without knowing the other accounts. */
export function checkNewProfile(input: NewProfile): void {
  if (input.label.trim() === "" || !validModeAndFolder(input))
    throw new ProfileError("invalid_profile");
  if (input.model !== undefined) modelNameOf(input.model);
}

/** A label as the end of an id: plain letters and digits, joined by hyphens. */
function slugOf(label: string): string {
  const slug = label
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .replace(/[Đđ]/g, "d")
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "");
  return slug || "profile";
}

/** An id belongs to its account for good: keys and bindings elsewhere may still name a removed one. */
function freeId(state: ProfileState, base: string): string {
  const taken = (id: string) =>
    BUILT_IN_PROFILE_IDS.has(id) ||
    state.profiles.some((profile) => profile.id === id) ||
    (state.retiredIds?.includes(id) ?? false);
  if (!taken(base)) return base;
  let n = 2;
  while (taken(`${base}-${n}`)) n++;
  return `${base}-${n}`;
}

/** The state with a new account at its end. */
export function placeProfile(
  state: ProfileState,
  input: NewProfile,
  createdAt: string,
): { readonly state: ProfileState; readonly profile: Profile } {
  if (isGoogleSubscription(input) && state.profiles.some(isGoogleSubscription))
    throw new ProfileError("subscription_exists");
  const { provider, mode, folder, model } = input;
  const label = input.label.trim();
  const profile: Profile = {
    id: freeId(state, `${provider}:${slugOf(label)}`),
    provider,
    label,
    mode,
    createdAt,
    ...(folder !== undefined && { folder }),
  };
  return {
    profile,
    state: {
      ...state,
      profiles: [...state.profiles, profile],
      ...(model !== undefined && { models: { ...state.models, [profile.id]: model.trim() } }),
    },
  };
}
