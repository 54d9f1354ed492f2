import type { ProfileView } from "@app/shared/ipc/accounts";
import type { LoginItem, SetupItem } from "@app/shared/ipc/setup";
import { PROVIDERS, type ProviderId } from "@app/shared/runs/run-events";
import type { Translator } from "../foundation/translator.ts";

type Profiles = readonly ProfileView[];

/** Every list, section and row of signs follows this order. */
export const AI_PROVIDERS = PROVIDERS;

export const CLI_ITEM_OF = {
  claude: "cli_claude",
  codex: "cli_codex",
  antigravity: "cli_antigravity",
} as const satisfies Record<ProviderId, SetupItem>;

export const LOGIN_ITEM_OF = {
  claude: "login_claude",
  codex: "login_codex",
  antigravity: "login_antigravity",
} as const satisfies Record<ProviderId, LoginItem>;

export const isProfileReady = ({ loginState, blocked }: ProfileView): boolean =>
  loginState === "logged_in" && !blocked;

/** The account of one AI that takes the next work: the chosen one, else the first that can. */
export const workingProfile = (own: Profiles): ProfileView | undefined =>
  own.find(({ inUse, blocked }) => inUse && !blocked) ?? own.find(isProfileReady);

/** Everybody has this account without having added it, so it can't be removed either. */
export const isBuiltIn = ({ createdAt }: ProfileView): boolean => Date.parse(createdAt) === 0;

const BUILT_IN_LABELS: readonly string[] = ["default", "subscription"];

/** What the user calls the account; a built-in one has no name of theirs yet. */
export const profileLabel = ({ label }: Pick<ProfileView, "label">, t: Translator): string =>
  BUILT_IN_LABELS.includes(label) ? t("ui.accounts.defaultLabel") : label;

export function profileLabelOf(
  profiles: Profiles,
  id: string | undefined,
  t: Translator,
): string | undefined {
  const profile = profiles.find((other) => other.id === id);
  return profile && profileLabel(profile, t);
}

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

/** The lead AI: the stored one while it has an account that can work, else whoever has one. */
export function railLeadProvider(profiles: Profiles, lead?: ProviderId): ProviderId | undefined {
  const ready = profiles.filter(isProfileReady);
  return (ready.find(({ provider }) => provider === lead) ?? ready[0])?.provider;
}
