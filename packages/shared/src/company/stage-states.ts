export const STAGE_STATUSES = ["empty", "working", "documented", "passed"] as const;
export type StageStatus = (typeof STAGE_STATUSES)[number];

/** Who made a change in the company history. */
export const HISTORY_WHO = ["you", "ai"] as const;
export type HistoryWho = (typeof HISTORY_WHO)[number];

export const IMPORT_STATES = ["none", "reading", "ready"] as const;
export type ImportState = (typeof IMPORT_STATES)[number];
