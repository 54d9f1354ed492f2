/** Why a file of the system's own cannot be used, or only in part. */
export const UNREADABLE_REASONS = [
  "not_json",
  "shape",
  "newer",
  "migrate",
  "proto_key",
  "element",
] as const;

export type UnreadableReason = (typeof UNREADABLE_REASONS)[number];
