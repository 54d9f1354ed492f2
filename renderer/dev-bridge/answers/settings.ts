/*
 * Reads and changes the preset and the workspace folder on the shared world, so the chat answers
 * see a new preset and the project answers put new folders in the new place.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { World } from "../world.ts";

export function settingsAnswers(world: World): Handlers<"settings"> {
  return {
    "settings.get": () => ({
      preset: world.preset,
      workspaceDir: world.workspaceDir,
      previewPaneWidth: 480,
    }),
    "settings.setPreset"({ preset }) {
      world.preset = preset;
      return {};
    },
    "settings.chooseWorkspace"() {
      world.workspaceDir = "C:\\Workspace2";
      return { workspaceDir: world.workspaceDir };
    },
  };
}
