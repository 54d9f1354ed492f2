/*
 * Makes the account registry, the adapters of the three tools, the model information and the usage
 * snapshots, and gathers what a run needs of them in `runs`. The adapters' dependencies are built
 * in two steps, because the sandbox needs the first set for its probe and the adapters need the
 * sandbox. The logins are made later from what is returned here, so they are reached through
 * `later` at the time of a call.
 */
import { createAdapter } from "@app/adapters/adapter";
import type { AdapterDeps } from "@app/adapters/deps";
import { readAgyUsage, readClaudeUsage, readCodexRateLimits } from "@app/adapters/tool-commands";
import { isPidAlive } from "@app/platform/process-probe";
import type { Adapters } from "@app/shared/runs/adapter";
import {
  adapterSandboxProbe,
  createCodexWindowsSandbox,
} from "../headless/agents/codex-sandbox.ts";
import { readGoogleConfig } from "../headless/agents/google-config.ts";
import { createMachineSlots } from "../headless/agents/steps/machine-slots.ts";
import { createCodexModelReader, createModelInfo } from "../headless/agents/model-info.ts";
import { createHeadlessProfiles } from "../headless/agents/profiles.ts";
import { RUNNING_TOOLS_DIR, noteRunningTools } from "../headless/agents/running-tools.ts";
import { createJsonProfileStore } from "../services/accounts/profile-store.ts";
import { swallow } from "../log/describe-error.ts";
import { blockGated, blockOfLogins } from "../services/accounts/login-gates.ts";
import { createQuotaSnapshots } from "../services/accounts/quota-snapshots.ts";
import type { Core } from "./core.ts";
import type { Later } from "./later.ts";

export type Agents = ReturnType<typeof wireAgents>;

/** The three AI tools, with what a run needs to know of their accounts. */
export function wireAgents(core: Core, later: Later) {
  const { brand, emit, files, home, inData, log, machine, secrets } = core;
  const { platform } = machine;
  const { registry, forAdapters } = createHeadlessProfiles({
    store: createJsonProfileStore(inData("profiles.json")),
    log,
    config: readGoogleConfig(inData("config.json"), log),
  });

  // Must come before the dependencies below: the adapters, the sandbox probe and the usage readers
  // all get this platform, not the bare one from the machine.
  const toolPlatform = noteRunningTools(platform, inData(RUNNING_TOOLS_DIR), log);
  const toolDeps: AdapterDeps = {
    platform: toolPlatform,
    profiles: forAdapters,
    envPorts: {
      files,
      // A key that can't be read is as good as none: the tool says so itself.
      secrets: { get: (name) => secrets.get(name).catch(() => null) },
      log,
    },
    log,
    toolCwd: home,
  };
  // Gets `toolDeps` for its probe, since `deps` can't exist before it. The environment is taken
  // once, at wiring.
  const sandbox = createCodexWindowsSandbox({
    os: platform.os,
    env: machine.env(),
    home,
    log,
    probe: adapterSandboxProbe(inData("codex-sandbox"), toolDeps),
  });
  // The full set: whatever gets `toolDeps` instead works without the sandbox's decision.
  const deps: AdapterDeps = {
    ...toolDeps,
    codexWindowsSandbox: sandbox.decide,
    codexStalled: sandbox.stalled,
  };

  const slots = createMachineSlots({ dir: inData("agy-slots"), files, isAlive: isPidAlive });
  // Not awaited, so that wiring stays synchronous; a failure is handed to `swallow` and doesn't
  // stop the start.
  slots.clear().catch((error) => swallow(log, "machine_slots_clear_failed", error));

  // Passed as functions, so the brand's lists are looked up when asked for.
  const modelInfo = createModelInfo({
    models: () => brand.models,
    defaults: () => brand.modelDefaults,
  });
  const adapters: Adapters = {
    claude: createAdapter("claude", deps),
    codex: createAdapter("codex", deps),
    antigravity: createAdapter("antigravity", deps),
  };
  // The readers take the full `deps`, the same as the adapters, so usage is read under the same
  // sandbox decision as a run.
  const snapshots = createQuotaSnapshots({
    file: inData("quota", "state.json"),
    log,
    onChange: () => emit({ kind: "usage" }),
    runUsage: (profile) => readAgyUsage(profile, deps),
    runClaudeUsage: (profile) => readClaudeUsage(profile, deps),
    runCodexRateLimits: (profile) => readCodexRateLimits(profile, deps),
    claudeVersion: () => adapters.claude.version(),
  });

  // `later.logins` is looked up inside the function at each call. Taken out of `later` here, it
  // would stay undefined for good, as it is filled in only after wiring; until then the lookup
  // answers null for each account.
  const runs = {
    models: {
      profiles: blockGated(
        registry,
        async (id) => (later.logins ? blockOfLogins(later.logins, registry)(id) : null),
        log,
      ),
      log,
      cliModel: createCodexModelReader(home),
      supportedEfforts: modelInfo.supportedEfforts,
      fallback: modelInfo.fallback,
    },
    usage: {
      quota: snapshots,
      // Looks the profile up anew each time; when the registry rejects, so does this.
      folderOf: async (profileId: string) => (await registry.get(profileId)).folder,
      log,
    },
    slots,
  };
  return { registry, adapters, modelInfo, snapshots, toolPlatform, runs };
}
