import type { ProviderId } from "./run-events.ts";

/** The name of each tool's program. */
export const CLI_IDS = {
  claude: "claude",
  codex: "codex",
  antigravity: "agy",
} as const satisfies Readonly<Record<ProviderId, string>>;

/** The tools that refuse to work outside a git repository. */
export const PROVIDERS_NEEDING_REPO: readonly ProviderId[] = ["codex"];

const DESTRUCTIVE = [
  "rm -rf",
  "rm -r",
  "rm -fr",
  "git push --force",
  "git push -f",
  "git reset --hard",
  "git clean",
  "format",
  "del /s",
  "rd /s",
  "rmdir /s",
  "Remove-Item -Recurse",
];

/** What Claude Code may never do in a guarded run, whatever the user or a preset allows. */
export const CLAUDE_HARD_DENY: readonly string[] = Object.freeze([
  "Read(**/.env*)",
  "Edit(**/.env*)",
  ...DESTRUCTIVE.flatMap((command) => [`Bash(${command} *)`, `PowerShell(${command} *)`]),
]);
