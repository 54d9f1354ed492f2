import { AdapterRefusal } from "@app/shared/runs/adapter";
import type { RunOptions } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";
import { CLI_IDS } from "@app/shared/runs/tool-facts";
import type { AdapterDeps, CodexSandboxDecision } from "./deps.ts";
import { ArgsError } from "./permission-args.ts";
import { profileEnv, schemaText } from "./profile-env.ts";
import type { ProfileEnv } from "./profile-env.ts";
import { buildRunArgs, buildRunStdin, usesAcp } from "./run-args.ts";
import { safetyArgs } from "./safety-args.ts";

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
