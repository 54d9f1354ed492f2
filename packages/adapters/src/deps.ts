import type { CliEnv, EnvPorts } from "@app/core/profiles/cli-env";
import type { PlatformPort } from "@app/platform/port";
import type { EventLog } from "@app/shared/log";
import type { RunProfile } from "@app/shared/runs/adapter";

/** The accounts, as far as a run needs them. */
export interface ProfilePort {
  get(profileId: string): Promise<RunProfile>;
  prepareRun(profileId: string, ports: EnvPorts): Promise<CliEnv>;
}

/**
 * The Windows sandbox of one Codex run: false leaves it to the user's own settings, true is a guess
 * without a trial, the names are the outcome of one.
 */
export type CodexSandboxDecision = boolean | "unelevated" | "mxc";

export interface AdapterDeps {
  readonly platform: Pick<PlatformPort, "resolveCli" | "spawn">;
  readonly profiles: ProfilePort;
  readonly envPorts: EnvPorts;
  readonly log: EventLog;
  /** Where short tool commands run. */
  readonly toolCwd: string;
  /** 30 seconds when absent. */
  readonly toolTimeoutMs?: number;
  readonly codexWindowsSandbox?: (profile: RunProfile) => Promise<CodexSandboxDecision>;
  /** Tells that a run hung in the sandbox it was given. */
  readonly codexStalled?: (profile: RunProfile) => void;
  /** How long an editing Codex run may stay silent; 10 minutes when absent. */
  readonly codexStallMs?: number;
}
