import type { ProfileView } from "@app/shared/ipc/accounts";
import { INSTALLABLE_ITEMS } from "@app/shared/ipc/setup";
import type { InstallableItem, LoginItem, SetupCheck, SetupItem } from "@app/shared/ipc/setup";
import type { ProviderId } from "@app/shared/runs/run-events";
import { AI_PROVIDERS, CLI_ITEM_OF, isBuiltIn, LOGIN_ITEM_OF } from "../accounts/profile-facts.ts";

type Checks = readonly SetupCheck[];

export const isItemOk = (checks: Checks, wanted: SetupItem): boolean =>
  checks.some(({ item, state }) => item === wanted && state === "ok");

const canWork = (checks: Checks, provider: ProviderId): boolean =>
  isItemOk(checks, CLI_ITEM_OF[provider]) && isItemOk(checks, LOGIN_ITEM_OF[provider]);

/** Whether an AI can work here: the basics, and one AI tool that is installed and signed in. */
export const isSetupReady = (checks: Checks): boolean =>
  isItemOk(checks, "git") &&
  isItemOk(checks, "node") &&
  AI_PROVIDERS.some((provider) => canWork(checks, provider));

/** No AI tool can work yet. Before the first check nobody knows. */
export const hasNoAiPlan = (checks: Checks): boolean =>
  checks.length > 0 && !AI_PROVIDERS.some((provider) => canWork(checks, provider));

export const hasAiTool = (checks: Checks): boolean =>
  Object.values(CLI_ITEM_OF).some((item) => isItemOk(checks, item));

/** What is missing for the user's work: the basics, and the tools of the AIs that they added accounts of. */
export function setupAllItems(
  checks: Checks,
  profiles: readonly ProfileView[],
): readonly InstallableItem[] {
  const basics = (["git", "node"] as const).filter((item) => !isItemOk(checks, item));
  const tools = AI_PROVIDERS.filter((provider) =>
    profiles.some((profile) => profile.provider === provider && !isBuiltIn(profile)),
  )
    .map((provider) => CLI_ITEM_OF[provider])
    .filter((item) => !isItemOk(checks, item));
  const isServed = tools.length > 0 || hasAiTool(checks);
  return [...basics, ...(isServed ? tools : ["cli_claude" as const])];
}

export const isInstallable = (item: SetupItem): item is InstallableItem =>
  INSTALLABLE_ITEMS.some((known) => known === item);

export const isLoginItem = (item: SetupItem): item is LoginItem => item.startsWith("login_");

export const providerOfLoginItem = (item: SetupItem): ProviderId | undefined =>
  AI_PROVIDERS.find((provider) => LOGIN_ITEM_OF[provider] === item);
