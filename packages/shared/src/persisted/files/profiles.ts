/*
 * Describes profiles.json, which holds the profiles themselves and the choices that point to them
 * by id. Projects, roles, models and the slots in use all refer to a profile through its id. These
 * links are plain strings to the schema, so a reader can meet an id that no profile in the list
 * has.
 */
import { z } from "zod";
import { PROFILE_MODES } from "../../runs/error-cards.ts";
import { PROVIDERS } from "../../runs/run-events.ts";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

const profileId = z.string();

/**
 * Provider and mode come from lists shared with other code. Taking a value out of either list
 * makes stored files that hold it fail.
 */
const profile = z.object({
  id: profileId,
  provider: z.enum(PROVIDERS),
  label: z.string(),
  mode: z.enum(PROFILE_MODES),
  folder: z.string().optional(),
  model: z.string().optional(),
  observedModel: z.string().optional(),
  createdAt: z.string(),
});
export type Profile = Stored<typeof profile>;

/**
 * The slots of inUse are spelled out, so a provider added to PROVIDERS gets no slot by itself.
 * Keys added later need to be optional, or files already written would no longer pass as version
 * 1.
 */
const P21_V1 = z.object({
  version: z.literal(1),
  profiles: z.array(profile),
  projectProfiles: z.record(z.string(), profileId),
  roleProfiles: z.record(
    z.string(),
    z.object({
      pm: profileId.optional(),
      builder: profileId.optional(),
      tester: profileId.optional(),
    }),
  ),
  googleNoticeAcknowledgedAt: z.string().optional(),
  models: z.record(profileId, z.string()).optional(),
  observedModels: z.record(profileId, z.string()).optional(),
  inUse: z
    .object({
      claude: profileId.optional(),
      codex: profileId.optional(),
      antigravity: profileId.optional(),
    })
    .optional(),
  lead: z.enum(PROVIDERS).optional(),
  retiredIds: z.array(profileId).optional(),
  blocked: z.record(profileId, profileId).optional(),
});
export type ProfileState = Stored<typeof P21_V1>;

export const PROFILES = {
  id: "P21",
  file: "profiles.json",
  root: "appData",
  path: "profiles.json",
  kind: "user",
  shape: "json",
  versions: [{ v: 1, field: "version", schema: P21_V1 }],
  writer: "packages/core/src/profiles",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
