/** Who checks a team's work: another tool, or Claude in a session of its own. */
export const TESTER_KINDS = ["codex", "antigravity", "claude-fresh"] as const;
export type TesterKind = (typeof TESTER_KINDS)[number];
