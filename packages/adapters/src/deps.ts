import type { FileStore } from "@app/core/files/file-store";
import type { PlatformPort } from "@app/platform/port";
import type { EventLog } from "@app/shared/log";
import type { RunProfile } from "@app/shared/runs/adapter";

/** The variables of one account's runs; the secret ones are told apart so that nobody prints them. */
export interface CliEnv {
  readonly env: Readonly<Record<string, string>>;
  readonly secretEnv: { reveal(): Readonly<Record<string, string>> };
  /** Names only. */
  describe(): { readonly vars: readonly string[]; readonly secretVars: readonly string[] };
}

/** What preparing an account's environment needs. */
export interface EnvPorts {
  readonly files: Pick<FileStore, "join" | "readText" | "writeText" | "ensureDir">;
  readonly secrets: { get(name: string): Promise<string | null> };
  readonly log: EventLog;
}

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
