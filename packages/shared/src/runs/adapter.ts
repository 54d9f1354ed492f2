import type { ProfileMode } from "./error-cards.ts";
import type { ErrorCategory, ProviderId, RunEvent } from "./run-events.ts";
import type { RunMode } from "./run-modes.ts";

/** What a run does in a team; a chat's run is a builder. */
export const RUN_ROLES = ["pm", "builder", "tester"] as const;
export type RunRole = (typeof RUN_ROLES)[number];

export type RunAccess = RunMode["access"];

/** Where an Antigravity edit run asks for permission. */
export interface AgyApproval {
  readonly pipe: string;
  readonly token: string;
  /** Asked again right before the start: is the installed version still one we have tested? */
  confirmVersion(): Promise<boolean>;
}

/** The user's own choice for one run; the model wrapper turns it into `model` and `effort`. */
export interface RunChoice {
  readonly model?: string;
  readonly effort?: string;
}

/** What one run of an AI tool is started with. */
export interface RunOptions {
  readonly provider: ProviderId;
  readonly profileId: string;
  readonly role: RunRole;
  readonly access: RunAccess;
  readonly cwd: string;
  readonly prompt: string;
  readonly appendSystemPrompt?: string;
  /** In milliseconds; no limit when absent or not above 0. */
  readonly timeoutMs?: number;
  /** The session, thread or conversation to continue. */
  readonly resumeId?: string;
  readonly runMode?: string;
  readonly jsonSchemaPath?: string;
  readonly allowedCommands?: readonly string[];
  /** The prompt goes to the tool as it stands. */
  readonly verbatim?: boolean;
  readonly runChoice?: RunChoice;
  /** Set by the model wrapper. */
  readonly model?: string;
  readonly effort?: string;
  /** Set by the safety preset. */
  readonly permissionArgs?: readonly string[];
  readonly agyApproval?: AgyApproval;
}

/**
 * One run. Nothing starts before the first event is asked for; the events can be read once, and the
 * last one is `run_finished`.
 */
export interface RunHandle extends AsyncIterable<RunEvent> {
  /** Stops the run at any time; resolves once its processes are gone. */
  interrupt(): Promise<void>;
}

/** What the adapters need to know of an AI account. */
export interface RunProfile {
  readonly id: string;
  readonly provider: ProviderId;
  readonly mode: ProfileMode;
  /** The tool's configuration folder, when the account has one of its own. */
  readonly folder?: string;
}

export interface AuthStatus {
  readonly state: "logged_in" | "logged_out" | "unknown";
  readonly email?: string;
  readonly plan?: string;
  readonly mode?: string;
}

/** One AI tool. Every wrapper around it keeps this shape. */
export interface Adapter {
  detect(): Promise<boolean>;
  /** The tool's version line, or null. */
  version(): Promise<string | null>;
  /** Throws an `AdapterRefusal` when the account itself can't be used. */
  authStatus(profile: RunProfile): Promise<AuthStatus>;
  startRun(options: RunOptions): RunHandle;
  resume(sessionId: string, options: RunOptions): RunHandle;
}

export type Adapters = Readonly<Record<ProviderId, Adapter>>;

/** A run or a tool command refused before any process starts. */
export class AdapterRefusal extends Error {
  override readonly name = "AdapterRefusal";
  readonly category: ErrorCategory;
  readonly detail: string;

  constructor(category: ErrorCategory, detail: string) {
    super(detail);
    this.category = category;
    this.detail = detail;
  }
}
