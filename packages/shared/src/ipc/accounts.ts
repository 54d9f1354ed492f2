/*
 * Guards for the account channels: one table checks what a page sends, the other what it is
 * answered. Small field guards build up the view of a profile, which the answers reuse singly or
 * in a list. The wake plan is a separate view, given back both when it is read and when it is
 * switched. Types are derived from the guards, so a changed guard changes its type too. Both
 * tables are spread into those of channels.ts and need the same keys.
 */
import { PROFILE_MODES } from "../runs/error-cards.ts";
import { isBrandModel } from "./app.ts";
import type { BrandModel } from "./app.ts";
import { empty, id, label, provider, time } from "./fields.ts";
import { arrayOf, bool, literal, nullOr, num, object, oneOf, str } from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";

export const profileMode = oneOf(PROFILE_MODES);
/** A profile's default model; null clears it. */
export const modelName = nullOr(str(0, 200));

/**
 * At least one character, so an empty key is refused; an account added without a key leaves the
 * field out.
 */
const apiKey = str(1, 4_096);
const profile = object({ profileId: id });

/**
 * The second argument of object holds the optional fields. With literal(true) a flag is either
 * absent or true: lead: false is refused.
 */
export const accountsRequestValidators = {
  "accounts.list": empty,
  "accounts.add": object({ provider, mode: profileMode, label }, { key: apiKey }),
  "accounts.rename": object({ profileId: id, label }),
  "accounts.forget": profile,
  "accounts.agreeG1": profile,
  "accounts.setApiKey": object({ profileId: id, key: apiKey }),
  "accounts.setModel": object({ profileId: id, model: modelName }),
  "accounts.setInUse": object({ profileId: id }, { lead: literal(true) }),
  "accounts.setLead": object({ provider }),
  "accounts.recheck": empty,
  "accounts.usage.refresh": object({ provider }),
  "accounts.wake.get": empty,
  "accounts.wake.setEnabled": object({ provider, enabled: bool }),
};

/** One usage window of an account: how much is left, or that it has started afresh. */
export const usageWindow = object(
  {},
  { leftPct: num, resetsAt: time, renewed: literal(true), other: literal(true) },
);
export type UsageWindowView = Guarded<typeof usageWindow>;

/**
 * Each window may be missing, and a window may be empty: { at, weekly: {} } passes.
 */
const usageView = object({ at: time }, { fiveHour: usageWindow, weekly: usageWindow });
export type UsageView = Guarded<typeof usageView>;

/** A model that may be chosen for an account. */
export type ModelChoice = BrandModel;

export const LOGIN_STATES = ["logged_in", "logged_out", "unknown"] as const;
export type LoginState = (typeof LOGIN_STATES)[number];

/** An AI account as the page sees it. */
export const isProfileView = object(
  {
    id,
    provider,
    label,
    mode: profileMode,
    createdAt: time,
    loginState: oneOf(LOGIN_STATES),
    hasApiKey: bool,
    inUse: bool,
  },
  {
    folder: str(0, 4_096),
    model: str(0, 200),
    observedModel: str(0, 100),
    g1AgreedAt: time,
    email: str(0, 320),
    quota: object({}, { until: time }),
    usage: usageView,
    modelChoices: arrayOf(isBrandModel, 200),
    modelInfo: object(
      { model: str(), from: oneOf(["observed", "settings", "default"]) },
      { effort: str(1, 100) },
    ),
    /** A second login of an account that the profile `by` already holds. */
    blocked: object({ by: id }),
    relogin: literal(true),
  },
);
export type ProfileView = Guarded<typeof isProfileView>;

/**
 * Narrower than provider: a slot for "antigravity" is refused. wakeView names the same two under
 * enabled, so a further one must be added in both places.
 */
const WAKE_PROVIDERS = ["claude", "codex"] as const;
/**
 * The time here is a short text such as "08:00", not a timestamp checked by the time guard.
 */
const wakeSlot = object(
  {
    profileId: id,
    provider: oneOf(WAKE_PROVIDERS),
    time: str(1, 16),
    state: oneOf(["ok", "failed", "pending"]),
  },
  { errorKey: str(1, 300) },
);
export type WakeSlot = Guarded<typeof wakeSlot>;

/** The planned wake runs of the AI accounts. */
export const wakeView = object(
  { enabled: object({ claude: bool, codex: bool }), slots: arrayOf(wakeSlot, 50) },
  { pendingAt: time },
);
export type WakeView = Guarded<typeof wakeView>;

/**
 * A list of 101 is refused as a whole, not cut to 100.
 */
const profiles = arrayOf(isProfileView, 100);
const oneProfile = object({ profile: isProfileView });
const allProfiles = object({ profiles }, { lead: provider });

/**
 * The lead is required after setLead, but may be missing from the answers of list, recheck and
 * setInUse.
 */
export const accountsResponses = {
  "accounts.list": allProfiles,
  "accounts.add": oneProfile,
  "accounts.rename": oneProfile,
  "accounts.forget": empty,
  "accounts.agreeG1": object({ agreedAt: time }),
  "accounts.setApiKey": empty,
  "accounts.setModel": oneProfile,
  "accounts.setInUse": object({ profile: isProfileView, profiles }, { lead: provider }),
  "accounts.setLead": object({ lead: provider, profiles }),
  "accounts.recheck": allProfiles,
  "accounts.usage.refresh": empty,
  "accounts.wake.get": wakeView,
  "accounts.wake.setEnabled": wakeView,
};
