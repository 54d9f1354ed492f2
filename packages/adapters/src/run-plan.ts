import { AdapterRefusal } from "@app/shared/runs/adapter";
import type { RunOptions } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";
import { CLI_IDS } from "@app/shared/runs/tool-facts";
import type { AdapterDeps, CodexSandboxDecision } from "./deps.ts";
import { ArgsError } from "./permission-args.ts";
import { profileEnv, schemaText } from "./profile-env.ts";
import type { ProfileEnv } from "./profile-env.ts";
import { CLAUDE_READ_ONLY_TOOLS, buildRunArgs, buildRunStdin, usesAcp } from "./run-args.ts";

/** Everything about a run that is settled before a process exists. */
export interface RunPlan {
  readonly exe: string;
  readonly args: readonly string[];
  readonly stdin: string;
  readonly account: ProfileEnv;
  readonly acp: boolean;
  readonly sandbox: CodexSandboxDecision;
}

/** Throws an `AdapterRefusal` for a run that must not or can't start. */
export async function planRun(
  provider: ProviderId,
  options: RunOptions,
  deps: AdapterDeps,
): Promise<RunPlan> {
  const account = await profileEnv(provider, options.profileId, deps);
  const exe = deps.platform.resolveCli(CLI_IDS[provider]);
  if (exe === null) throw new AdapterRefusal("cli_missing", CLI_IDS[provider]);
  const schema =
    options.jsonSchemaPath === undefined
      ? undefined
      : await schemaText(options.jsonSchemaPath, deps);
  const sandbox =
    provider === "codex" ? ((await deps.codexWindowsSandbox?.(account.profile)) ?? false) : false;
  try {
    const own = buildRunArgs(provider, { ...options, codexWindowsSandbox: sandbox }, schema);
    return {
      exe,
      args: [...safetyArgs(provider, options), ...own],
      stdin: buildRunStdin(provider, options),
      account,
      acp: usesAcp(provider, options),
      sandbox,
    };
  } catch (error) {
    if (!(error instanceof ArgsError)) throw error;
    if (error.unguarded)
      deps.log.warn("adapters.run_mode_unguarded", { provider, runMode: options.runMode ?? null });
    throw new AdapterRefusal("unknown", error.detail);
  }
}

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
function safetyArgs(provider: ProviderId, options: RunOptions): readonly string[] {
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
