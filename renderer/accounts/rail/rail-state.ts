/*
 * Turns the list of accounts and the wanted lead into what the rail draws: one sign per provider
 * and the account that works now. It holds no state, so the component and the model's clickLogo
 * get the same answer from the same input. Texts come from the translator that is passed in.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import type { ProviderId } from "@app/shared/runs/run-events";
import type { TextVars, Translator } from "../../foundation/translator.ts";
import { formatDateTime } from "../../kit/date-time.ts";
import {
  AI_PROVIDERS,
  isProfileReady,
  railLeadProvider,
  workingProfile,
} from "../profile-facts.ts";
import { quotaTip, type LocalText } from "../usage-lines.ts";

type Profiles = readonly ProfileView[];

/** A provider's sign at the foot of the rail. */
export interface RailLogoView {
  readonly provider: ProviderId;
  readonly profiles: Profiles;
  /** It has an account that can work. */
  readonly ready: boolean;
  /**
   * Stays true when the state is "quota": a provider can lead with nothing left.
   */
  readonly lead: boolean;
  readonly state: "quota" | "lead" | "ready" | "notReady";
  readonly stateText: string;
  readonly quotaTip?: { readonly key: string; readonly vars: TextVars };
}

/** The account that takes the next work. */
export interface RailCurrent {
  readonly provider: ProviderId;
  readonly label: string;
  readonly stateText?: string;
}

export interface RailState {
  readonly logos: readonly RailLogoView[];
  /**
   * Missing when no provider leads; the rail then offers to add an account.
   */
  readonly current?: RailCurrent;
}

/**
 * "quota" has no key here because its text depends on a time.
 */
const STATE_KEYS = {
  lead: "ui.rail.ai.stateLead",
  ready: "ui.rail.ai.stateReady",
  notReady: "ui.rail.ai.notReady",
} as const;

const quotaStateText = (until: string | undefined, { t, locale }: LocalText): string =>
  until === undefined
    ? t("ui.rail.ai.stateQuotaUnknown")
    : t("ui.rail.ai.stateQuota", { time: formatDateTime(until, locale) });

/** When the first of these accounts can work again; unknown as soon as one of them is. */
function earliestQuotaUntil(profiles: Profiles): string | undefined {
  // An account without a quota also gives undefined here; railLogo calls this only when every
  // usable account has one.
  const times = profiles.map(({ quota }) => quota?.until);
  if (times.includes(undefined)) return undefined;
  // Compared as moments, not as text. Of 16:00 and 14:00 on one day, 14:00 is returned.
  return (times as string[]).sort((a, b) => Date.parse(a) - Date.parse(b))[0];
}

function railLogo(
  provider: ProviderId,
  all: Profiles,
  leads: boolean,
  text: LocalText,
): RailLogoView {
  const profiles = all.filter((profile) => profile.provider === provider);
  const usable = profiles.filter(isProfileReady);
  const ready = usable.length > 0;
  // The check for ready is needed because every() is true for an empty list, which would make a
  // provider without usable accounts look exhausted. One usable account with no quota is enough to
  // avoid "quota".
  const exhausted = ready && usable.every(({ quota }) => quota);
  // The order decides: used up beats leading, and leading beats ready. A leader whose accounts
  // can't work is still "lead", and its ready flag tells the difference.
  const state = exhausted ? "quota" : leads ? "lead" : ready ? "ready" : "notReady";
  // The account in use speaks for the provider, else the first usable one. A value of 0 still
  // gives a tip, as the check below is for undefined.
  const leftPct = (usable.find(({ inUse }) => inUse) ?? usable[0])?.usage?.fiveHour?.leftPct;
  return {
    provider,
    profiles,
    ready,
    lead: leads,
    state,
    stateText:
      state === "quota"
        ? quotaStateText(earliestQuotaUntil(usable), text)
        : text.t(STATE_KEYS[state]),
    ...(leftPct !== undefined && { quotaTip: quotaTip(provider, leftPct) }),
  };
}

/** Why an account can't work, for one that can't. */
export const notReadyText = ({ mode, loginState }: ProfileView, t: Translator): string =>
  t(mode === "apiKey" ? "ui.accounts.key.missing" : `ui.accounts.login.${loginState}`);

function railCurrent(provider: ProviderId, all: Profiles, text: LocalText): RailCurrent {
  const own = all.filter((profile) => profile.provider === provider);
  const profile = workingProfile(own);
  if (!profile) return { provider, label: "" };
  // Being unable to work comes before a used-up quota; with neither, the key is left out.
  const stateText = !isProfileReady(profile)
    ? notReadyText(profile, text.t)
    : profile.quota && quotaStateText(profile.quota.until, text);
  return { provider, label: profile.label, ...(stateText && { stateText }) };
}

export function railState(
  profiles: Profiles,
  lead: ProviderId | undefined,
  text: LocalText,
): RailState {
  // The wanted lead is an input, not the result: signs and current account both follow what
  // railLeadProvider answers.
  const leading = railLeadProvider(profiles, lead);
  return {
    logos: AI_PROVIDERS.map((provider) => railLogo(provider, profiles, provider === leading, text)),
    ...(leading && { current: railCurrent(leading, profiles, text) }),
  };
}
