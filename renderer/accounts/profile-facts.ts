import type { ProfileView } from "@app/shared/ipc/accounts";
import type { Translator } from "../foundation/translator.ts";

type Profiles = readonly ProfileView[];

export const isProfileReady = ({ loginState, blocked }: ProfileView): boolean =>
  loginState === "logged_in" && !blocked;

/** What the user calls the account; the tools' own first accounts come as "default". */
export const profileLabel = ({ label }: Pick<ProfileView, "label">, t: Translator): string =>
  label === "default" ? t("ui.accounts.defaultLabel") : label;

/** Google may restrict accounts of its plans in other tools: the user has to know before the first run. */
export const needsGooglePlanConsent = ({ provider, mode, g1AgreedAt }: ProfileView): boolean =>
  provider === "antigravity" && mode === "subscription" && g1AgreedAt === undefined;

/** The first account that can't run yet: it is gone, or its user has not agreed. */
export const profileNeedingConsent = (
  profiles: Profiles,
  ids: readonly string[],
): string | undefined =>
  ids.find((id) => {
    const profile = profiles.find((other) => other.id === id);
    return !profile || needsGooglePlanConsent(profile);
  });

/** The account that already holds the login of one of these. */
export function firstBlocker(profiles: Profiles, ids: readonly string[]): string | undefined {
  for (const id of ids) {
    const by = profiles.find((profile) => profile.id === id)?.blocked?.by;
    if (by !== undefined) return by;
  }
  return undefined;
}
