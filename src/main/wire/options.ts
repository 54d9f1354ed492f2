import type { Env, PlatformPort } from "@app/platform/port";
import type { Messages } from "../brand/messages.ts";
import type { BrandPack } from "../brand/pack.ts";
import type { AppLogger } from "../log/logger.ts";
import type { Emit } from "../ipc/event-bus.ts";
import type { BuildInfo } from "../headless/files/program-folder.ts";
import type { DesktopPorts } from "../window/desktop-ports.ts";

/** What the process gives to the services. */
export interface AppOptions {
  readonly brand: BrandPack;
  /** The folder that holds the brand, the templates and the scripts. */
  readonly programDir: string;
  readonly appDataDir: string;
  readonly build: BuildInfo;
  readonly env: Env;
  readonly desktop: DesktopPorts;
  /** The texts of the brand's own language. */
  readonly messages: Messages;
  readonly emit: Emit;
  readonly log: AppLogger;
  /** Sees every child process that the services start. */
  wrapPlatform(platform: PlatformPort): PlatformPort;
}
