/*
 * Checks the requests and answers of the settings channels. One preset list bounds both the
 * request that changes the preset and the view that reports it, so the two cannot drift apart.
 */
import { empty } from "./fields.ts";
import { num, object, oneOf, str } from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";

export const SAFETY_PRESETS = ["safe", "balanced", "free"] as const;
export type SafetyPreset = (typeof SAFETY_PRESETS)[number];

export const settingsRequestValidators = {
  "settings.get": empty,
  "settings.setPreset": object({ preset: oneOf(SAFETY_PRESETS) }),
  "settings.chooseWorkspace": empty,
};

const workspaceDir = str(0, 4_096);

/**
 * Reports previewPaneWidth too, though no request in settingsRequestValidators sets it.
 */
export const isSettingsView = object({
  preset: oneOf(SAFETY_PRESETS),
  workspaceDir,
  previewPaneWidth: num,
});
export type SettingsView = Guarded<typeof isSettingsView>;

export const settingsResponses = {
  "settings.get": isSettingsView,
  "settings.setPreset": empty,
  "settings.chooseWorkspace": object({ workspaceDir }),
};
