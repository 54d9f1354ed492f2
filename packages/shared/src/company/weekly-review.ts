/** The countdown figures that a weekly review can carry: all but the deadline. */
export const REVIEW_FIGURE_KINDS = ["moneyDays", "revenueGap", "customersGap", "custom"] as const;
export type ReviewFigureKind = (typeof REVIEW_FIGURE_KINDS)[number];

/** An ISO 8601 week, as in "2026-W07". */
export const REVIEW_WEEK_FORM = /^\d{4}-W(?:0[1-9]|[1-4]\d|5[0-3])$/;
