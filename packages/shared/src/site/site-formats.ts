import { matching, whole } from "../ipc/guard-kit.ts";

/** The id of a site, and of a hosting connection. */
export const SITE_ID = /^[a-z0-9]{12}$/;
export const isSiteId = matching(SITE_ID);

/** The content hash of a checked site folder. */
export const SITE_HASH = /^[0-9a-f]{40}$/;
export const isSiteHash = matching(SITE_HASH);

/** One attempt to connect a hosting account. */
export const SITE_ATTEMPT = /^[A-Za-z0-9_-]{22}$/;
export const isSiteAttempt = matching(SITE_ATTEMPT);

/** An account of the hosting provider. */
export const SITE_ACCOUNT_ID = /^[0-9a-f]{32}$/;
export const isSiteAccountId = matching(SITE_ACCOUNT_ID);

/** The number of a site's published version. */
export const isVersionN = whole(1);
