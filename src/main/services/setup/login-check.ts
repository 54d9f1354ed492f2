/*
 * Works out one provider's login result in a fixed order: a missing tool ends the check, then a
 * key profile is enough, and only after that are logins asked about. Antigravity has a single
 * login, read through `authStatus`; the other providers have their accounts read through
 * `providerLogins` and folded into one result. A check that gives no answer at all is thrown to
 * the caller instead of being turned into a state.
 */
import { ProfileError } from "@app/core/profiles/profile-error";
import type { PlatformPort } from "@app/platform/port";
import type { LoginItem, SetupItem } from "@app/shared/ipc/setup";
import type { EventLog } from "@app/shared/log";
import { AdapterRefusal } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";
import { CLI_IDS } from "@app/shared/runs/tool-facts";
import type { LoginPorts } from "./login-ports.ts";
import type { CheckResult } from "./tool-checks.ts";

/** The check of each provider's tool and of its login. */
export const PROVIDER_ITEMS = {
  claude: { tool: "cli_claude", login: "login_claude" },
  codex: { tool: "cli_codex", login: "login_codex" },
  antigravity: { tool: "cli_antigravity", login: "login_antigravity" },
} as const satisfies Readonly<
  Record<ProviderId, { readonly tool: SetupItem; readonly login: LoginItem }>
>;

export interface LoginCheckDeps extends Pick<LoginPorts, "authStatus" | "providerLogins"> {
  readonly platform: Pick<PlatformPort, "resolveCli">;
  readonly hasKeyProfile: (provider: ProviderId) => Promise<boolean>;
  readonly log: EventLog;
}

const NOTICE = "google_notice_required";

/**
 * The same notice arrives in two error classes, under `code` in one and under `detail` in the
 * other, so both are tested.
 */
const wantsNotice = (error: unknown): boolean =>
  (error instanceof ProfileError && error.code === NOTICE) ||
  (error instanceof AdapterRefusal && error.detail === NOTICE);

/** Whether some account of the provider can be used. */
export async function loginCheck(
  deps: LoginCheckDeps,
  provider: ProviderId,
  fresh: boolean,
): Promise<CheckResult> {
  if (deps.platform.resolveCli(CLI_IDS[provider]) === null)
    return { state: "missing", fixKey: "setup.fix.login.cli_missing" };
  if (await deps.hasKeyProfile(provider)) return { state: "ok" };
  return provider === "antigravity" ? googleLogin(deps, fresh) : planLogins(deps, provider, fresh);
}

async function googleLogin(deps: LoginCheckDeps, fresh: boolean): Promise<CheckResult> {
  try {
    const { state } = await deps.authStatus("antigravity", { fresh });
    if (state === "logged_in") return { state: "ok" };
    // Only a definite "logged_out" counts as missing; a state such as "unknown" becomes "error",
    // because it doesn't show that a login is needed.
    return { state: state === "logged_out" ? "missing" : "error" };
  } catch (error) {
    if (!wantsNotice(error)) throw error;
    return { state: "missing", fixKey: "setup.fix.login.google_notice", action: "accounts" };
  }
}

async function planLogins(
  { providerLogins, log }: LoginCheckDeps,
  provider: ProviderId,
  fresh: boolean,
): Promise<CheckResult> {
  const rows = await providerLogins(provider, { fresh });
  for (const { profileId, failed, errorName } of rows)
    if (failed)
      log.warn("setup_check_failed", {
        item: PROVIDER_ITEMS[provider].login,
        profileId,
        name: errorName,
      });
  // Failed rows take no part in the verdict, so one account with a broken check can't hide another
  // that is logged in.
  const told = rows.filter(({ failed }) => !failed);
  if (told.some(({ state }) => state === "logged_in")) return { state: "ok" };
  // Two failed rows out of two throw here. One failed and one "logged_out" give "missing", while
  // one failed and one "unknown" give "error". No rows at all means that there is no account to
  // use, which is "missing".
  if (rows.length > 0 && told.length === 0) throw new Error("login_checks_failed");
  const isOut = rows.length === 0 || told.some(({ state }) => state === "logged_out");
  return { state: isOut ? "missing" : "error" };
}
