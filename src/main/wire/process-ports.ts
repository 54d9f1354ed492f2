import type { AppEvent } from "@app/shared/ipc/events";
import type { LogFields } from "@app/shared/log";
import type { FrameObserver } from "../ipc/frame.ts";

/** What the process itself asks of services, besides their channels. */

/** Counts how the program is used. It hears whatever is logged, answered and told, and must be quick. */
export interface Signals {
  start(): Promise<void>;
  stop(): Promise<void>;
  /** The time from the start of the process to the first picture. */
  appStarted(ms: number): void;
  onLog(event: string, fields: LogFields): void;
  readonly onIpc: FrameObserver;
  onEmit(event: AppEvent): void;
}

/** Keeps the program up to date. Neither call may fail. */
export interface Updater {
  start(): Promise<void>;
  /** The services have ended, and the program is about to. */
  beforeQuitInstall(): Promise<void>;
}
