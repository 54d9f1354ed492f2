/*
 * Reads and changes the user's settings in one persisted file and offers them to the IPC handlers.
 * Reads fill gaps with defaults and salvage what they can from a damaged file; changes go through
 * a single function that merges some fields into the current content and fails on a damaged file.
 * A dragged pane width takes a detour through the pane width writer, which calls that same
 * function later, so flush is needed to be sure the last width is stored.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import { isRecord } from "@app/shared/ipc/guard-kit";
import { paneWidth } from "@app/shared/ipc/preview";
import { SAFETY_PRESETS } from "@app/shared/ipc/settings";
import type { SafetyPreset } from "@app/shared/ipc/settings";
import type { Logger } from "@app/shared/log";
import type { SettingsFile } from "@app/shared/persisted/files/settings";
import { PersistedError } from "@app/shared/persisted/row";
import { openPersisted } from "../../persisted/open-persisted.ts";
import { createPaneWidthWriter } from "./pane-width-writer.ts";

export const DEFAULT_PRESET: SafetyPreset = "balanced";
export const DEFAULT_PANE_WIDTH = 480;

export type Settings = Required<SettingsFile>;

export interface SettingsService {
  get(): Promise<Settings>;
  /** Keeps the width that the user dragged the pane to; never fails. */
  setPreviewPaneWidth(width: number): void;
  /** Writes a width that still waits. */
  flush(): Promise<void>;
  setPreset(preset: SafetyPreset): Promise<void>;
  /** Lets the user pick the folder in which new projects are made. */
  chooseWorkspace(): Promise<string>;
}

export interface SettingsDeps {
  readonly file: string;
  defaultWorkspace(): string;
  /**
   * Asked only about a newly picked folder, not about the one read from the file.
   */
  isSafeWorkspace(folder: string): boolean;
  readonly picker: { pickFolder(): Promise<string | null> };
  readonly log: Logger;
}

const isPreset = (value: unknown): value is SafetyPreset =>
  (SAFETY_PRESETS as readonly unknown[]).includes(value);

export function createSettingsService(deps: SettingsDeps): SettingsService {
  const { log } = deps;
  const open = () => openPersisted("P1", deps.file, { log });

  // A missing or invalid width becomes 480 and the other fields stay.
  const withWidth = (settings: SettingsFile): Settings => ({
    ...settings,
    previewPaneWidth: paneWidth(settings.previewPaneWidth)
      ? settings.previewPaneWidth
      : DEFAULT_PANE_WIDTH,
  });
  const defaults = (): Settings => ({
    version: 1,
    preset: DEFAULT_PRESET,
    workspaceDir: deps.defaultWorkspace(),
    previewPaneWidth: DEFAULT_PANE_WIDTH,
  });

  /** What still holds in a damaged file; the file itself stays as it is until the user sees to it. */
  function salvage(raw: unknown): Settings {
    // Without the known version and a folder nothing is kept, not even a valid preset.
    if (isRecord(raw) && raw.version === 1 && typeof raw.workspaceDir === "string") {
      const { workspaceDir } = raw;
      // The cast checks nothing; withWidth does, so a text or a width out of range ends as the
      // default.
      const previewPaneWidth = raw.previewPaneWidth as number | undefined;
      if (isPreset(raw.preset))
        return withWidth({ version: 1, preset: raw.preset, workspaceDir, previewPaneWidth });
      log.warn("settings_preset_invalid", {});
      return withWidth({ version: 1, preset: DEFAULT_PRESET, workspaceDir, previewPaneWidth });
    }
    log.warn("settings_unreadable", {});
    return defaults();
  }

  // The given fields come last and win over the current ones. With no content yet, the defaults
  // are written too, so from then on the default workspace is fixed in the file.
  async function change(fields: Partial<SettingsFile>): Promise<void> {
    try {
      await open().update((current) => ({
        ...withWidth(current ?? defaults()),
        ...fields,
      }));
    } catch (error) {
      // Persisted errors become one the IPC side can show; others pass unchanged.
      if (error instanceof PersistedError) throw new IpcHandlerError("failed", "errors.unknown");
      throw error;
    }
  }

  const paneWriter = createPaneWidthWriter({
    write: (width) => change({ previewPaneWidth: width }),
    log,
  });

  return {
    async get() {
      try {
        const { value } = await open().read();
        return value ? withWidth(value) : defaults();
      } catch (error) {
        // Only an unreadable file is salvaged, from the raw content the error carries; any other
        // error reaches the caller.
        if (error instanceof PersistedError && error.code === "unreadable")
          return salvage(error.raw);
        throw error;
      }
    },
    setPreviewPaneWidth: (width) => {
      // An invalid width is dropped silently, before it can replace a valid one that waits.
      if (paneWidth(width)) paneWriter.set(width);
    },
    flush: () => paneWriter.flush(),
    async setPreset(preset) {
      // Logged only after the change succeeded.
      await change({ preset });
      log.info("settings_preset", { preset });
    },
    // Picking, checking and storing happen in this order, so a cancelled or refused choice leaves
    // the earlier folder in place.
    async chooseWorkspace() {
      const folder = await deps.picker.pickFolder();
      if (folder === null) throw new IpcHandlerError("cancelled");
      if (!deps.isSafeWorkspace(folder))
        throw new IpcHandlerError("unsupported", "projects.error.unsafe_root");
      await change({ workspaceDir: folder });
      log.info("settings_workspace", {});
      return folder;
    },
  };
}

export function createSettingsHandlers(settings: SettingsService): Handlers<"settings"> {
  return {
    "settings.get": async () => {
      // Picks the fields by name, so the file's version isn't sent along.
      const { preset, workspaceDir, previewPaneWidth } = await settings.get();
      return { preset, workspaceDir, previewPaneWidth };
    },
    "settings.setPreset": async ({ preset }) => {
      await settings.setPreset(preset);
      return {};
    },
    "settings.chooseWorkspace": async () => ({ workspaceDir: await settings.chooseWorkspace() }),
  };
}
