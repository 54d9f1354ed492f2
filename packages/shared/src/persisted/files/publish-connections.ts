/*
 * Describes publish-connections.json, a list that ties each connection to an organisation's id and
 * name. The version number is kept under schema here, and the row's field must name that same key.
 */
import { z } from "zod";
import type { Stored } from "../field-checks.ts";
import type { PersistedRow } from "../row.ts";

const P17_V1 = z.object({
  schema: z.literal(1),
  connections: z.array(
    z.object({ id: z.string(), orgId: z.string(), orgName: z.string(), addedAt: z.string() }),
  ),
});
export type PublishConnectionsFile = Stored<typeof P17_V1>;

export const PUBLISH_CONNECTIONS = {
  id: "P17",
  file: "publish-connections.json",
  root: "appData",
  path: "publish-connections.json",
  kind: "user",
  shape: "json",
  versions: [{ v: 1, field: "schema", schema: P17_V1 }],
  writer: "src/main/services/publish",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
