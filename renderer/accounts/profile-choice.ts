import type { ModelChoice, ProfileView } from "@app/shared/ipc/accounts";
import { modelDefaultEffort, modelLabel } from "@app/shared/runs/model-labels";
import type { ProviderId } from "@app/shared/runs/run-events";
import { isProfileReady } from "./profile-facts.ts";

type Profiles = readonly ProfileView[];
type Choices = readonly ModelChoice[];

const firstReadyProfile = (profiles: Profiles): ProfileView | undefined =>
  profiles.find(isProfileReady) ?? profiles[0];

/** The lead AI, as long as one of its accounts can work. */
function leadProvider(profiles: Profiles, lead?: ProviderId): ProviderId | undefined {
  const isLeading = profiles.some(
    (profile) => profile.provider === lead && isProfileReady(profile),
  );
  return isLeading ? lead : firstReadyProfile(profiles)?.provider;
}

/** The account that a new chat takes: the one in use of the lead AI. */
export function leadProfileId(profiles: Profiles, lead?: ProviderId): string | undefined {
  const provider = leadProvider(profiles, lead);
  const offered = profiles.filter(
    (profile) => profile.provider === provider && isProfileReady(profile),
  );
  return (offered.find(({ inUse }) => inUse) ?? offered[0] ?? firstReadyProfile(profiles))?.id;
}

/** A blocked account can't be chosen; one that was chosen before stays in the list. */
export const selectableProfiles = (profiles: Profiles, chosen?: string): Profiles =>
  profiles.filter(({ id, blocked }) => !blocked || id === chosen);

export const modelChoicesOf = (profile: ProfileView | undefined, fallback: Choices = []): Choices =>
  profile?.modelChoices ?? fallback;

/** The model that the account takes when none is chosen. */
export const profileModel = ({ model, modelInfo }: ProfileView): string | undefined =>
  model || modelInfo?.model;

export function profileModelLabel(profile: ProfileView, choices: Choices): string | undefined {
  const model = profileModel(profile);
  return model && modelLabel(choices, model);
}

export function profileEffort(
  profile: ProfileView,
  choices: Choices,
  model = profileModel(profile),
): string | undefined {
  const own = profile.modelInfo?.effort;
  if (model === undefined || model === profile.modelInfo?.model) return own;
  return modelDefaultEffort(choices, model) ?? own;
}
