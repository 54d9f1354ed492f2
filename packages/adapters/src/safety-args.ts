import type { RunOptions } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";
import { CLAUDE_READ_ONLY_TOOLS } from "./run-args.ts";

/** Asks before every step of a plan, and brings back the tools that keep the to-do list. */
const CLAUDE_SETTINGS = JSON.stringify({
  useAutoModeDuringPlan: false,
  env: { CLAUDE_CODE_ENABLE_TODO_TOOLS: "1" },
});

/**
 * What the tools' own arguments must say in front of all others, because the permission arguments
 * alone don't hold:
 * - Claude Code writes in a read-only run when the user's own settings allow edits, unless it has no
 *   tool to write with. Its plan mode runs commands that its model finds harmless, and asks nobody.
 * - A Codex thread that once had its automatic reviewer keeps it, and can write when it is resumed
 *   read-only, unless it may never ask for more rights.
 */
export function safetyArgs(provider: ProviderId, options: RunOptions): readonly string[] {
  switch (provider) {
    case "claude":
      return [
        ...(options.access === "read-only" ? ["--tools", CLAUDE_READ_ONLY_TOOLS] : []),
        "--settings",
        CLAUDE_SETTINGS,
      ];
    case "codex":
      return options.runMode === "approveForMe" ? [] : ["-c", "approval_policy=never"];
    case "antigravity":
      return [];
  }
}
