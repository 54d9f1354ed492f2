/*
 * Defines the error with which account code refuses a request, and the tables that turn its code
 * into a message key and, for some codes, a run's error category. The constructor looks both up,
 * so a caller passes just the code and, where known, the account ids concerned.
 */
import type { ErrorCategory } from "@app/shared/runs/run-events";

/** The text that tells people of each refusal. */
export const MESSAGE_KEYS = {
  invalid_profile: "profiles.error.invalid",
  profile_not_found: "profiles.error.notFound",
  subscription_exists: "profiles.error.subscriptionExists",
  google_notice_required: "profiles.google.noticeRequired",
  google_subscription_disabled: "profiles.google.subscriptionDisabled",
  api_key_missing: "profiles.error.apiKeyMissing",
  agy_settings_unreadable: "profiles.error.agySettings",
  invalid_model: "profiles.error.invalidModel",
  api_key_empty: "ui.accounts.keyEmpty",
  api_key_whitespace: "ui.accounts.keyWhitespace",
  api_key_too_long: "ui.accounts.keyTooLong",
  api_key_store_failed: "ui.accounts.keyStoreFailed",
  profile_duplicate: "profiles.error.profile_duplicate",
  profiles_unreadable: "profiles.error.unreadable",
} as const;

/**
 * Derived from the table, so a new code can't be used before it has a message key.
 */
export type ProfileErrorCode = keyof typeof MESSAGE_KEYS;

/** What a run is told that such a refusal stops. */
const CATEGORIES: Readonly<Partial<Record<ProfileErrorCode, ErrorCategory>>> = {
  google_subscription_disabled: "account_restricted",
  api_key_missing: "auth",
};

/** An expected refusal around AI accounts. */
export class ProfileError extends Error {
  override readonly name = "ProfileError";
  readonly code: ProfileErrorCode;
  readonly messageKey: string;
  /**
   * These optional fields are only declared, so one that isn't set is absent from the error
   * instead of present as undefined.
   */
  declare readonly category?: ErrorCategory;
  declare readonly profileId?: string;
  /** The account that is kept in place of a duplicate. */
  declare readonly by?: string;

  constructor(code: ProfileErrorCode, profileId?: string, by?: string) {
    // The error's message is the bare code; the text for people is found through messageKey.
    super(code);
    this.code = code;
    this.messageKey = MESSAGE_KEYS[code];
    const category = CATEGORIES[code];
    if (category !== undefined) this.category = category;
    if (profileId !== undefined) this.profileId = profileId;
    if (by !== undefined) this.by = by;
  }
}
