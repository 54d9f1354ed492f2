import type { ProviderId } from "./run-events.ts";

/** The name of each tool's program. */
export const CLI_IDS = {
  claude: "claude",
  codex: "codex",
  antigravity: "agy",
} as const satisfies Readonly<Record<ProviderId, string>>;

/** The tools that refuse to work outside a git repository. */
export const PROVIDERS_NEEDING_REPO: readonly ProviderId[] = ["codex"];

/** No run is started with these: they switch a tool's own care off, or open other folders to it. */
export const BANNED_ARGUMENT =
  /bypass|dangerously|danger-full-access|--bare|--yolo|--full-auto|--add-dir|writable_roots|exclude_slash_tmp/i;

/** A command's way out of the project: a parent folder, a root or a drive, also glued to an option. */
export const PATH_ESCAPE = /\.\.|(?:^|[\s=])(?:-[\w-]*)?(?:[A-Za-z]:|[\\/])/;

/** How long the settings may be that Antigravity gets with a run. */
export const AGY_SETTINGS_MAX = 8_000;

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
