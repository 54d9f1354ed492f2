import type { SafetyPreset } from "@app/shared/ipc/settings";
import type { EventLog } from "@app/shared/log";
import type {
  Adapter,
  Adapters,
  AgyApproval,
  RunHandle,
  RunOptions,
} from "@app/shared/runs/adapter";
import { PLAN_UNAVAILABLE_DETAIL, RUN_MODE_UNAVAILABLE_DETAIL } from "@app/shared/runs/error-cards";
import type { ProviderId, RunEvent } from "@app/shared/runs/run-events";
import { findRunMode } from "@app/shared/runs/run-modes";
import type { RunMode } from "@app/shared/runs/run-modes";
import type { ApprovalBridge } from "../../../approval/bridge.ts";
import type { ApprovalRegistry } from "../../../approval/live-bridges.ts";
import { errorCode } from "../../../log/error-code.ts";
import { bridgeArgvMismatch } from "./bridge-args.ts";
import { PresetError, presetArgs, presetCommands } from "./presets.ts";
import { refusedRun, unstarted, wrapRun } from "./run-steps.ts";
import type { WrappedRun } from "./run-steps.ts";

export interface BridgeRequest {
  readonly runId: string;
  /** The run's working folder. */
  readonly cwd: string;
  /** The folder whose remembered rules count. */
  readonly rulesRoot: string;
  readonly plan: boolean;
  readonly askAll: boolean;
}

export interface PresetDeps {
  readonly preset: () => Promise<SafetyPreset>;
  readonly approvals: Pick<ApprovalRegistry, "add" | "remove">;
  /** Makes a bridge that is not started yet. */
  readonly newBridge: (request: BridgeRequest) => ApprovalBridge;
  /** The program that runs scripts and the approval script; null when either is missing. */
  readonly approvalScript: () => { readonly exe: string; readonly script: string } | null;
  /** Whether the installed Antigravity is one that we know to ask. */
  readonly agyAsks?: () => Promise<boolean>;
  /** A Claude Code run that may edit must name its mode. */
  readonly modeRequired?: boolean;
  readonly log: EventLog;
}

const BAD_ARGS = "bad_permission_args";
const VERSION_MAX = 40;

/**
 * Gives each run the permission arguments of the user's safety preset, and a bridge over which it asks,
 * for as long as it lasts.
 */
export function withPresets(
  adapters: Adapters,
  deps: PresetDeps,
  runId: () => string,
  memoryRoot?: string,
): Adapters {
  const wrap = (provider: ProviderId): Adapter => {
    const adapter = adapters[provider];
    const guarded = (options: RunOptions, start: (options: RunOptions) => RunHandle): RunHandle =>
      wrapRun((run) => steps(run, provider, options, start));
    return {
      detect: () => adapter.detect(),
      version: () => adapter.version(),
      authStatus: (profile) => adapter.authStatus(profile),
      startRun: (options) => guarded(options, (ready) => adapter.startRun(ready)),
      resume: (sessionId, options) => guarded(options, (ready) => adapter.resume(sessionId, ready)),
    };
  };
  const { log } = deps;

  async function startBridge(
    options: RunOptions,
    plan: boolean,
    askAll: boolean,
  ): Promise<ApprovalBridge | null> {
    const { cwd } = options;
    const rulesRoot = memoryRoot ?? cwd;
    const bridge = deps.newBridge({ runId: runId(), cwd, rulesRoot, plan, askAll });
    try {
      await bridge.start();
      deps.approvals.add(bridge);
      return bridge;
    } catch (error) {
      log.warn("approval_bridge_failed", { code: errorCode(error) });
      await bridge.close().catch(() => undefined); // It never worked; there is nothing to give back.
      return null;
    }
  }

  async function endBridge(bridge: ApprovalBridge): Promise<void> {
    deps.approvals.remove(bridge);
    await bridge.close();
  }

  async function* steps(
    run: WrappedRun,
    provider: ProviderId,
    options: RunOptions,
    start: (options: RunOptions) => RunHandle,
  ): AsyncGenerator<RunEvent> {
    const { access, runMode } = options;
    const edits = access === "edit";
    const preset = await deps.preset();
    const mode = findRunMode(provider, runMode);
    if (provider === "claude" && edits && !mode && (deps.modeRequired || runMode !== undefined)) {
      log.warn("run_mode_unavailable", { provider, runMode: null });
      return yield* refusedRun(RUN_MODE_UNAVAILABLE_DETAIL);
    }

    let bridge: ApprovalBridge | null = null;
    try {
      const script = provider === "claude" && edits ? deps.approvalScript() : null;
      if (provider === "claude" && edits && !script) log.warn("approval_unavailable", { provider });
      const agyCanAsk =
        provider === "antigravity" && edits && !options.jsonSchemaPath && deps.agyAsks;
      if (script || agyCanAsk)
        bridge = await startBridge(
          options,
          script !== null && mode?.plan === true,
          asksAll(provider, mode),
        );

      if (provider === "claude" && mode && !bridge) {
        log.warn(
          mode.plan ? "plan_unavailable" : "run_mode_unavailable",
          mode.plan ? { provider } : { provider, runMode: mode.id },
        );
        return yield* refusedRun(mode.plan ? PLAN_UNAVAILABLE_DETAIL : RUN_MODE_UNAVAILABLE_DETAIL);
      }

      const allowedCommands = presetCommands(
        preset,
        provider,
        access,
        options.allowedCommands ?? [],
      );
      const argsWith = (approvalArgs: readonly string[]) =>
        presetArgs(preset, provider, access, { runMode, allowedCommands, approvalArgs });
      const bridgeArgs = (): readonly string[] =>
        bridge && script ? bridge.claudeArgs(script.exe, script.script) : [];
      const permissionArgs = attemptArgs(() => argsWith(bridgeArgs()));
      if (!permissionArgs) {
        log.warn("preset_refused", { provider });
        return yield* refusedRun(BAD_ARGS);
      }
      if (provider === "claude" && mode) {
        const producer = bridgeArgs();
        const expected = attemptArgs(() => argsWith(producer));
        const reason = expected
          ? bridgeArgvMismatch(permissionArgs, producer, expected)
          : "producer_refused";
        if (reason !== null) {
          log.warn("run_mode_fragment_mismatch", { provider, runMode: mode.id, reason });
          return yield* refusedRun(BAD_ARGS);
        }
      }

      let agyApproval: AgyApproval | null = null;
      if (provider === "antigravity" && bridge && deps.agyAsks) {
        if (await deps.agyAsks())
          agyApproval = { pipe: bridge.pipe, token: bridge.token, confirmVersion: deps.agyAsks };
        else {
          // The tool then keeps to its own sandbox, and asks nobody.
          const unused = bridge;
          bridge = null;
          await endBridge(unused);
        }
      }

      if (run.interrupted()) return yield unstarted("interrupted");
      yield* run.follow(start({ ...options, permissionArgs, ...(agyApproval && { agyApproval }) }));
    } finally {
      if (bridge) await endBridge(bridge);
    }
  }

  return {
    claude: wrap("claude"),
    codex: wrap("codex"),
    antigravity: wrap("antigravity"),
  };
}

const asksAll = (provider: ProviderId, mode: RunMode | null): boolean =>
  mode?.id === (provider === "claude" ? "manual" : "default");

/** Null when the preset refuses to build them. */
function attemptArgs(build: () => readonly string[]): readonly string[] | null {
  try {
    return build();
  } catch (error) {
    if (error instanceof PresetError) return null;
    throw error;
  }
}

/** Asks the installed Antigravity for its version each time: it updates itself. */
export function agyTestedCheck(
  tested: ReadonlySet<string>,
  version: () => Promise<string | null>,
  log: EventLog,
): () => Promise<boolean> {
  return async () => {
    if (tested.size === 0) return false;
    const line = await version().catch(() => null);
    if (line !== null && tested.has(line)) return true;
    log.info("agy_acp_untested_version", { version: (line ?? "unknown").slice(0, VERSION_MAX) });
    return false;
  };
}
