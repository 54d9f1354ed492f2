/** Why publishing refused or failed. */
export const PUBLISH_ERROR_CODES = [
  "key_format",
  "invalid_key",
  "duplicate_connection",
  "no_connection",
  "invalid_manifest",
  "media_missing",
  "media_too_large",
  "media_mix",
  "service_media",
  "unsupported_service",
  "channel_gone",
  "schedule_past",
  "schedule_too_far",
  "upload_failed",
  "buffer_error",
  "rate_limited",
  "busy",
  "unreachable",
  "board_missing",
  "board_none",
  "plan_changed",
  "held_unreadable",
] as const;
/**
 * Derived from the list, so a new code joins the type and the check of a held post's refusals
 * together.
 */
export type PublishErrorCode = (typeof PUBLISH_ERROR_CODES)[number];

/**
 * The const type parameter keeps the literal: "busy" gives the type "publish.error.busy", not just
 * string, and a code outside the list doesn't compile.
 */
export const publishErrorKey = <const C extends PublishErrorCode>(code: C) =>
  `publish.error.${code}` as const;

/** The text of a refusal of the posting workspace. */
export const readyErrorKey = <const C extends string>(code: C) => `posting.error.${code}` as const;
