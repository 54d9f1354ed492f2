/*
 * Turns the options of the process into the base that the other areas are built from: paths,
 * machine, files, lock, secrets and settings. The options are passed on and the derived parts laid
 * over them. The machine is made first, because the settings need its workspace paths and the lock
 * asks it for process times. Core.env stays the environment of the start, while machine.env()
 * follows a reloaded path.
 */
import path from "node:path";
import type { FileStore } from "@app/core/files/file-store";
import type { LockPorts } from "@app/core/locks/lock-file";
import { appFolderName } from "@app/platform/brand";
import type { Brand } from "@app/platform/port";
import { createProcessProbe, machineStartedAt } from "@app/platform/process-probe";
import { createFileStore } from "../headless/files/file-store.ts";
import { createSafeStorageSecrets } from "../services/secrets/safe-storage-secrets.ts";
import type { SecretStore } from "../services/secrets/secret-store.ts";
import { createSettingsHandlers, createSettingsService } from "../services/settings/settings.ts";
import type { SettingsService } from "../services/settings/settings.ts";
import { createMachine } from "./machine.ts";
import type { Machine } from "./machine.ts";
import type { AppOptions } from "./options.ts";

/** What nearly every area is built from. */
export interface Core extends AppOptions {
  readonly machine: Machine;
  /** What of the brand names folders on this computer. */
  readonly folders: Brand;
  /** The name of the app's own folder in every project. */
  readonly appFolder: string;
  /** The user's own folder, where the AI tools keep their settings. */
  readonly home: string;
  /**
   * Joins the parts to the app's data folder; it makes a path and creates nothing.
   */
  inData(...parts: readonly string[]): string;
  /**
   * The same for the program's own folder, where templates and scripts lie.
   */
  inProgram(...parts: readonly string[]): string;
  readonly files: FileStore;
  /** Through which whoever changes a project keeps its folder to itself. */
  readonly lock: LockPorts;
  readonly secrets: SecretStore;
  readonly settings: SettingsService;
  readonly settingsHandlers: ReturnType<typeof createSettingsHandlers>;
}

export function wireCore(options: AppOptions): Core {
  const { brand, appDataDir, programDir, desktop, env, log } = options;
  const { appId, productName } = brand;
  const folders = { appId, productName };
  const machine = createMachine({ brand: folders, env, wrapPlatform: options.wrapPlatform });
  // May be kept for good: the functions in paths ask the machine's current platform at each call,
  // so they stay right after reloadPath has built another one.
  const { paths } = machine.platform;
  const inData = (...parts: readonly string[]) => path.join(appDataDir, ...parts);
  const files = createFileStore();
  const settings = createSettingsService({
    file: inData("settings.json"),
    defaultWorkspace: paths.defaultWorkspace,
    isSafeWorkspace: paths.isSafeWorkspace,
    picker: desktop,
    log,
  });
  // Options come first, so that the fields below win. For home, the first variable that isn't
  // empty counts: with USERPROFILE unset and HOME "/home/me" it is "/home/me", and with neither
  // set it is the app's data folder.
  return {
    ...options,
    machine,
    folders,
    appFolder: appFolderName(productName),
    home: env.USERPROFILE || env.HOME || appDataDir,
    inData,
    inProgram: (...parts) => path.join(programDir, ...parts),
    files,
    lock: {
      files,
      processes: {
        ...createProcessProbe(),
        // Must follow the spread, since it takes the place of the probe's own startedAt if there
        // is one. It asks for the environment at each call and so sees a reloaded path.
        startedAt: (pid) => machine.ports.processStartedAt(pid, machine.env()),
      },
      clock: Date,
      machineStartedAt,
      log,
    },
    secrets: createSafeStorageSecrets(desktop.secrets, inData("secrets.json"), log),
    settings,
    settingsHandlers: createSettingsHandlers(settings),
  };
}
