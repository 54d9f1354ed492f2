/*
 * Builds what the page shows of each account by joining its profile with login state, stored keys,
 * quota marks, usage and model data. Lists and single views all run through `viewsOf`, which
 * gathers the shared facts once, builds the views in parallel and then marks those that another
 * account blocks. The callers differ only in how they get a login: by waiting for the check or by
 * taking what is known. No answer is kept here, so each call asks its sources again.
 */
import { API_KEY_SECRET_PREFIX, apiKeySecretName } from "@app/core/profiles/api-key";
import { isGoogleSubscription } from "@app/core/profiles/built-in-profiles";
import type { ProfileRegistry } from "@app/core/profiles/profile-registry";
import type { ModelChoice, ProfileView, UsageView } from "@app/shared/ipc/accounts";
import type { Profile } from "@app/shared/persisted/files/profiles";
import type { SecretStore } from "../secrets/secret-store.ts";
import type { LoginEntry, Logins } from "./login-memory.ts";
import { resetTime } from "./quota-marks.ts";
import type { QuotaMark, QuotaMarks } from "./quota-marks.ts";
import type { QuotaSnapshots } from "./quota-snapshots.ts";

/** The longest address that the page takes. */
const EMAIL_MAX = 320;
/**
 * Choices past this number are cut off without a sign: of 250, the page gets the first 200.
 */
const MODEL_CHOICES_MAX = 200;

export interface ModelInfoPort {
  choices(profile: Profile): Promise<readonly ModelChoice[]>;
  /** The model that the account's runs use now; null when none is known. */
  resolve(profile: Profile): Promise<ProfileView["modelInfo"] | null>;
}

export interface ProfileViewsDeps {
  readonly registry: ProfileRegistry;
  readonly logins: Logins;
  readonly secrets: Pick<SecretStore, "names">;
  readonly marks: Pick<QuotaMarks, "alive">;
  readonly snapshots: Pick<QuotaSnapshots, "views">;
  readonly modelInfo: ModelInfoPort;
}

/** The accounts as the page sees them. */
export interface ProfileViews {
  /** Waits for the first login check of each account. */
  list(): Promise<readonly ProfileView[]>;
  /** Answers by what is known already. */
  listCached(): Promise<readonly ProfileView[]>;
  one(profile: Profile): Promise<ProfileView>;
  oneCached(profile: Profile): Promise<ProfileView>;
}

/** Whether a run could use the account. */
export const usable = ({ loginState, blocked }: ProfileView): boolean =>
  loginState === "logged_in" && blocked === undefined;

/** The names of all API keys that are stored. */
export async function storedKeys(
  secrets: Pick<SecretStore, "names">,
): Promise<ReadonlySet<string>> {
  const prefixes = Object.values(API_KEY_SECRET_PREFIX);
  return new Set((await Promise.all(prefixes.map((prefix) => secrets.names(prefix)))).flat());
}

/** What all views of one answer share. */
interface Facts {
  readonly inUse: ReadonlySet<string>;
  readonly g1AgreedAt: string | null;
  readonly keys: ReadonlySet<string>;
  readonly marks: Readonly<Record<string, QuotaMark>>;
  readonly usage: Readonly<Record<string, UsageView>>;
}

/**
 * Answers null when no login is known, which the view shows as `unknown`.
 */
type LoginOf = (profile: Profile) => Promise<LoginEntry | null>;

export function createProfileViews(deps: ProfileViewsDeps): ProfileViews {
  const { registry, logins, modelInfo } = deps;

  async function factsNow(): Promise<Facts> {
    const [inUse, g1AgreedAt, keys, marks, usage] = await Promise.all([
      registry.inUse(),
      registry.googleNoticeAcknowledgedAt(),
      storedKeys(deps.secrets),
      deps.marks.alive(),
      deps.snapshots.views(),
    ]);
    // Only the values matter here: they are matched against account ids, whatever each is in use
    // for.
    return { inUse: new Set(Object.values(inUse)), g1AgreedAt, keys, marks, usage };
  }

  async function viewOf(profile: Profile, loginOf: LoginOf, facts: Facts): Promise<ProfileView> {
    // For an account with a key, having that key stored counts as being logged in, and no login is
    // asked for.
    const isKey = profile.mode === "apiKey";
    const hasApiKey = isKey && facts.keys.has(apiKeySecretName(profile));
    const [login, modelChoices, model] = await Promise.all([
      isKey ? null : loginOf(profile),
      modelInfo.choices(profile),
      modelInfo.resolve(profile),
    ]);
    const keyState = hasApiKey ? "logged_in" : "logged_out";
    const loginState = isKey ? keyState : (login?.state ?? "unknown");
    const isIn = loginState === "logged_in";
    // Shown only while logged in. An address of 321 characters is left out whole below, not
    // shortened.
    const email = isIn && login?.email;
    const mark = facts.marks[profile.id];
    // Usage is shown only for a login that is in, even if numbers are still stored for the
    // account.
    const usage = isIn && !isKey && facts.usage[profile.id];
    return {
      ...profile,
      loginState,
      hasApiKey,
      inUse: profile.provider !== "antigravity" && facts.inUse.has(profile.id),
      ...(isGoogleSubscription(profile) && facts.g1AgreedAt && { g1AgreedAt: facts.g1AgreedAt }),
      ...(email && email.length <= EMAIL_MAX && { email }),
      ...(mark && { quota: quotaOf(mark) }),
      ...(usage && { usage }),
      modelChoices: modelChoices.slice(0, MODEL_CHOICES_MAX),
      ...(model && { modelInfo: model }),
      ...(!isKey && logins.markOf(profile.id) > 0 && { relogin: true }),
    };
  }

  /** Duplicates are decided last, when the logins that the views waited for are known. */
  async function viewsOf(
    profiles: readonly Profile[],
    loginOf: LoginOf,
  ): Promise<readonly ProfileView[]> {
    const facts = await factsNow();
    const views = await Promise.all(profiles.map((each) => viewOf(each, loginOf, facts)));
    // Taken over the whole registry, so that a single view also learns of a duplicate that was not
    // asked for.
    const blocked = logins.blocked(await registry.list());
    return views.map((view) => {
      const by = blocked[view.id];
      if (by === undefined) return view;
      // A blocked account keeps its login state but loses quota and usage, and `by` tells what
      // blocks it. With `blocked` set, `usable` says no even when it is logged in.
      const { quota: _quota, usage: _usage, ...rest } = view;
      return { ...rest, inUse: false, blocked: { by } };
    });
  }

  const waiting: LoginOf = (profile) => logins.ready(profile);
  const known: LoginOf = async (profile) => logins.peek(profile);
  // `viewsOf` answers one view per profile in the same order, so the first one exists.
  const single = async (profile: Profile, loginOf: LoginOf): Promise<ProfileView> =>
    (await viewsOf([profile], loginOf))[0]!;

  return {
    list: async () => viewsOf(await registry.list(), waiting),
    listCached: async () => viewsOf(await registry.list(), known),
    one: (profile) => single(profile, waiting),
    oneCached: (profile) => single(profile, known),
  };
}

/**
 * An empty object still tells that the quota is used up, only without a time. A mark whose `until`
 * is no date gives the same.
 */
const quotaOf = (mark: QuotaMark): NonNullable<ProfileView["quota"]> =>
  mark.until !== undefined && !Number.isNaN(resetTime(mark)) ? { until: mark.until } : {};
