/*
 * Looks up the account of a run by its id and shapes it two ways: a profile part with the label,
 * and a caption part with provider and model.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import { profileModel } from "../../../accounts/profile-choice.ts";
import type { AnswerCaption, RunProfile } from "../card-kinds.ts";

/** The account's part in a run: who writes, and whom an error card names. */
export function runProfileOf(
  profiles: readonly ProfileView[],
  profileId: string,
  model?: string,
): { readonly profile: RunProfile; readonly caption: AnswerCaption } {
  const chosen = model === undefined ? {} : { model };
  const profile = profiles.find(({ id }) => id === profileId);
  // For an unknown id the id itself serves as the label, without mode, provider or default model.
  if (!profile) return { profile: { profile: profileId, profileId }, caption: chosen };
  const { label, mode, provider } = profile;
  const defaultModel = profileModel(profile);
  return {
    profile: { profile: label, profileId, mode },
    caption: { provider, ...chosen, ...(defaultModel !== undefined && { defaultModel }) },
  };
}
