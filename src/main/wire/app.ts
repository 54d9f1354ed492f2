import path from "node:path";
import type { PlatformPort } from "@app/platform/port";
import type { IpcHandlers } from "../ipc/frame.ts";
import type { BrandPack } from "../brand/pack.ts";
import type { AppLogger } from "../log/logger.ts";
import type { BusyCounts } from "../shutdown/quit-question.ts";
import type { Emit } from "../start/event-bus.ts";
import type { BuildInfo } from "../start/program-folder.ts";
import { createHomeHandlers, createHomeService } from "../services/home/home.ts";
import { HOME_FILE } from "../services/home/home-state.ts";

export interface AppOptions {
  readonly brand: BrandPack;
  readonly appDataDir: string;
  readonly build: BuildInfo;
  readonly emit: Emit;
  readonly log: AppLogger;
  /** Sees every child process that the services start. */
  wrapPlatform(platform: PlatformPort): PlatformPort;
}

export interface WiredApp {
  readonly handlers: IpcHandlers;
  startup(): Promise<void>;
  busy(): Promise<BusyCounts>;
  shutdown(): Promise<void>;
}

/** The one place where services are made, once a process; they know each other only by their ports. */
export function createApp(options: AppOptions): WiredApp {
  const { appDataDir, log } = options;
  const home = createHomeService({ file: path.join(appDataDir, HOME_FILE), now: Date.now, log });
  home.start().catch(() => {}); // every later "home.get" tells of the failure

  return {
    handlers: { ...createHomeHandlers(home) },
    startup: async () => {},
    busy: async () => ({ chats: 0, teams: 0, approvals: 0 }),
    shutdown: async () => {},
  };
}
