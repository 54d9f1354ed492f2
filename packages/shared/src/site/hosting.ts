export const SITE_PROVIDERS = ["cloudflare"] as const;
export type SiteProvider = (typeof SITE_PROVIDERS)[number];

export const SITE_CONNECTION_STATUSES = ["ok", "reconnect"] as const;
export type SiteConnectionStatus = (typeof SITE_CONNECTION_STATUSES)[number];

/** How a hosting connection was made. */
export const SITE_CONNECTION_METHODS = ["oauth", "token"] as const;
export type SiteConnectionMethod = (typeof SITE_CONNECTION_METHODS)[number];

/** The state of a site's own domain. */
export const SITE_DOMAIN_STATES = ["pending", "active", "failed"] as const;
export type SiteDomainState = (typeof SITE_DOMAIN_STATES)[number];

/** The longest pasted hosting token, in UTF-16 units. */
export const SITE_TOKEN_MAX = 4_096;
