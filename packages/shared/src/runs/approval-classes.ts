/** How risky a tool call is, weakest first: of several classes the last in this list counts. */
export const CLASS_ORDER = [
  "inside",
  "local",
  "read_out",
  "write_temp",
  "install",
  "web",
  "write_out",
  "unknown",
  "send",
  "history",
  "secret",
] as const;
export type ApprovalClass = (typeof CLASS_ORDER)[number];

/** What a remembered approval covers: a command's beginning, or reads or writes below a folder. */
export const APPROVAL_REMEMBER_KINDS = ["prefix", "read", "write"] as const;
export type ApprovalRememberKind = (typeof APPROVAL_REMEMBER_KINDS)[number];

/** After this long the main process declines in the user's place, and the page lets go too. */
export const APPROVAL_TIMEOUT_MS = 600_000;
