/** The state of one channel in a post's ledger. */
export const LEDGER_STATES = ["sending", "created", "sent", "error", "unsure"] as const;
export type LedgerState = (typeof LEDGER_STATES)[number];
