/** The internal project of the company area: guide chats and the company's AI runs work in its folder. */
export const COMPANY_PROJECT_ID = "company-guide";

/** The kinds of business that the compass knows. */
export const COMPASS_KINDS = ["service", "digital", "goods"] as const;
export type CompassKind = (typeof COMPASS_KINDS)[number];
