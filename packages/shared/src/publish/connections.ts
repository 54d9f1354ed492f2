/** The state of a connection; "unreadable": its stored key cannot be decrypted on this computer. */
export const CONNECTION_STATUSES = ["ok", "invalid_key", "unreachable", "unreadable"] as const;
export type ConnectionStatus = (typeof CONNECTION_STATUSES)[number];

/** Services that take a video and no image. */
export const VIDEO_ONLY_SERVICES = ["tiktok", "youtube"] as const;
