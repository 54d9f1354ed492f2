/*
 * Describes settings.json, the chosen preset, the workspace folder and an optional pane width. The
 * preset must be in the shared list, so removing a name there makes files that hold it fail.
 */
import { z } from "zod";
import { SAFETY_PRESETS } from "../../ipc/settings.ts";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

const P01_V1 = z.object({
  version: z.literal(1),
  preset: z.enum(SAFETY_PRESETS),
  workspaceDir: z.string(),
  previewPaneWidth: z.number().optional(),
});
export type SettingsFile = Stored<typeof P01_V1>;

export const SETTINGS = {
  id: "P1",
  file: "settings.json",
  root: "appData",
  path: "settings.json",
  kind: "user",
  shape: "json",
  versions: [{ v: 1, field: "version", schema: P01_V1 }],
  writer: "src/main/services/settings",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
