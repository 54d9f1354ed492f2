import type { SafetyPreset } from "@app/shared/ipc/settings";
import type { EventLog } from "@app/shared/log";
import type { Adapters, RunOptions } from "@app/shared/runs/adapter";
import { PLAN_UNAVAILABLE_DETAIL, RUN_MODE_UNAVAILABLE_DETAIL } from "@app/shared/runs/error-cards";
import type { ProviderId } from "@app/shared/runs/run-events";
import { findRunMode } from "@app/shared/runs/run-modes";
import type { RunMode } from "@app/shared/runs/run-modes";
import type { ApprovalBridge } from "../../../approval/bridge.ts";
import type { ApprovalRegistry } from "../../../approval/live-bridges.ts";
import { errorCode } from "../../../log/error-code.ts";
import { bridgeArgvMismatch } from "./bridge-args.ts";
import { PresetError, presetArgs, presetCommands } from "./presets.ts";
import { refusedRun, withSteps } from "./run-steps.ts";
import type { RunStep } from "./run-steps.ts";

export interface BridgeRequest {
  readonly runId: string;
  /** The run's working folder. */
  readonly cwd: string;
  /** The folder whose remembered rules count. */
  readonly rulesRoot: string;
  readonly plan: boolean;
  readonly askAll: boolean;
}

export interface PermissionPorts {
  readonly preset: () => Promise<SafetyPreset>;
  readonly approvals: Pick<ApprovalRegistry, "add" | "remove">;
  /** Makes a bridge that is not started yet. */
  readonly newBridge: (request: BridgeRequest) => ApprovalBridge;
  /** The program that runs scripts and the approval script; null when either is missing. */
  readonly approvalScript: () => { readonly exe: string; readonly script: string } | null;
  /** Whether the installed Antigravity is one that we know to ask. */
  readonly agyAsks: () => Promise<boolean>;
  readonly log: EventLog;
}

/** The run that asks. */
export interface AskingRun {
  readonly runId: string;
  /** The folder whose remembered rules count, when it is another than the run's own. */
  readonly memoryRoot?: string;
  /** A Claude Code run that may edit must name its mode. */
  readonly modeRequired?: boolean;
}

const BAD_ARGS = "bad_permission_args";
const VERSION_MAX = 40;

/**
 * Gives the run the permission arguments of the user's safety preset, and a bridge over which it asks,
 * for as long as it lasts.
 */
export const askPermission =
  (ports: PermissionPorts, { runId, memoryRoot, modeRequired }: AskingRun): RunStep =>
  async (options, run) => {
    const { log } = ports;
    const { provider, access, cwd, runMode } = options;
    const edits = access === "edit";
    const preset = await ports.preset();
    const mode = findRunMode(provider, runMode);
    if (provider === "claude" && edits && !mode && (modeRequired || runMode !== undefined)) {
      log.warn("run_mode_unavailable", { provider, runMode: null });
      return refusedRun(RUN_MODE_UNAVAILABLE_DETAIL);
    }

    const script = provider === "claude" && edits ? ports.approvalScript() : null;
    if (provider === "claude" && edits && !script) log.warn("approval_unavailable", { provider });
    const agyCanAsk = provider === "antigravity" && edits && !options.jsonSchemaPath;
    const plan = script !== null && mode?.plan === true;
    const request = {
      runId,
      cwd,
      rulesRoot: memoryRoot ?? cwd,
      plan,
      askAll: asksAll(provider, mode),
    };
    const open = script || agyCanAsk ? await openBridge(ports, request) : null;
    if (open) run.atEnd(open.close);

    if (provider === "claude" && mode && !open) {
      log.warn(
        mode.plan ? "plan_unavailable" : "run_mode_unavailable",
        mode.plan ? { provider } : { provider, runMode: mode.id },
      );
      return refusedRun(mode.plan ? PLAN_UNAVAILABLE_DETAIL : RUN_MODE_UNAVAILABLE_DETAIL);
    }

    const bridgeArgs = (): readonly string[] =>
      open && script ? open.bridge.claudeArgs(script.exe, script.script) : [];
    const permissionArgs = argsOf(options, preset, mode, bridgeArgs, log);
    if (!permissionArgs) return refusedRun(BAD_ARGS);
    if (!open || provider !== "antigravity") return { ...options, permissionArgs };

    const { pipe, token } = open.bridge;
    if (await ports.agyAsks()) {
      const agyApproval = { pipe, token, confirmVersion: ports.agyAsks };
      return { ...options, permissionArgs, agyApproval };
    }
    // The tool then keeps to its own sandbox, and asks nobody.
    await open.close();
    return { ...options, permissionArgs };
  };

/** Null when the preset refuses to build them, or when they would not make Claude Code ask the bridge. */
function argsOf(
  { provider, access, runMode, allowedCommands: commands = [] }: RunOptions,
  preset: SafetyPreset,
  mode: RunMode | null,
  bridgeArgs: () => readonly string[],
  log: EventLog,
): readonly string[] | null {
  const allowedCommands = presetCommands(preset, provider, access, commands);
  const argsWith = (approvalArgs: readonly string[]): readonly string[] | null => {
    try {
      return presetArgs(preset, provider, access, { runMode, allowedCommands, approvalArgs });
    } catch (error) {
      if (error instanceof PresetError) return null;
      throw error;
    }
  };
  const args = argsWith(bridgeArgs());
  if (!args) {
    log.warn("preset_refused", { provider });
    return null;
  }
  if (provider !== "claude" || !mode) return args;
  const producer = bridgeArgs();
  const expected = argsWith(producer);
  const reason = expected ? bridgeArgvMismatch(args, producer, expected) : "producer_refused";
  if (reason === null) return args;
  log.warn("run_mode_fragment_mismatch", { provider, runMode: mode.id, reason });
  return null;
}

interface OpenBridge {
  readonly bridge: ApprovalBridge;
  /** Closes it once, however often it is asked to. */
  readonly close: () => Promise<void>;
}

async function openBridge(
  { approvals, newBridge, log }: PermissionPorts,
  request: BridgeRequest,
): Promise<OpenBridge | null> {
  const bridge = newBridge(request);
  try {
    await bridge.start();
  } catch (error) {
    log.warn("approval_bridge_failed", { code: errorCode(error) });
    await bridge.close().catch(() => undefined); // It never worked; there is nothing to give back.
    return null;
  }
  approvals.add(bridge);
  let closed: Promise<void> | null = null;
  const close = (): Promise<void> => {
    approvals.remove(bridge);
    return bridge.close();
  };
  return { bridge, close: () => (closed ??= close()) };
}

export interface PresetDeps extends PermissionPorts, Pick<AskingRun, "modeRequired"> {}

export function withPresets(
  { claude, codex, antigravity }: Adapters,
  deps: PresetDeps,
  runId: () => string,
  memoryRoot?: string,
): Adapters {
  const { modeRequired } = deps;
  const step: RunStep = (options, run) =>
    askPermission(deps, { runId: runId(), memoryRoot, modeRequired })(options, run);
  return {
    claude: withSteps(claude, step),
    codex: withSteps(codex, step),
    antigravity: withSteps(antigravity, step),
  };
}

const asksAll = (provider: ProviderId, mode: RunMode | null): boolean =>
  mode?.id === (provider === "claude" ? "manual" : "default");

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
