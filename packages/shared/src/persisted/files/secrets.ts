/*
 * Describes secrets.json, a map from name to string. The schema accepts any string as a value, so
 * encryption and decryption are up to the code that uses the file.
 */
import { z } from "zod";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

/** Each secret in its encrypted form, by its name. */
const P15_V1 = z.object({ version: z.literal(1), values: z.record(z.string(), z.string()) });
export type SecretsFile = Stored<typeof P15_V1>;

export const SECRETS = {
  id: "P15",
  file: "secrets.json",
  root: "appData",
  path: "secrets.json",
  kind: "user",
  shape: "json",
  versions: [{ v: 1, field: "version", schema: P15_V1 }],
  writer: "src/main/services/secrets",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
