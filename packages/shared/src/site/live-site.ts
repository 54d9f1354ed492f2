/** What can be opened of a live site. */
export const SITE_OPEN_TARGETS = ["site", "contacts", "analytics"] as const;
export type SiteOpenTarget = (typeof SITE_OPEN_TARGETS)[number];

/** Whether a site's visits are counted. */
export const SITE_VISITS_STATES = ["on", "off", "unavailable"] as const;
export type SiteVisitsState = (typeof SITE_VISITS_STATES)[number];
