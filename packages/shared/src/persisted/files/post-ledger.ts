/*
 * Describes published.json, the record of a post's uploaded media and of how far each channel got.
 * The schema checks the shape of single fields, and ledgerRules then checks what a field's shape
 * cannot show: real upload times and one entry for each channel. Media ids follow the same pattern
 * as in the post manifest, so both files can speak of the same item.
 */
import { z } from "zod";
import { LEDGER_STATES } from "../../ipc/publish.ts";
import { firstRepeated, identifier, isInstant } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PathSegments, PersistedRow } from "../row.ts";
import { mediaId } from "./post-manifest.ts";

/**
 * The sha256 must be the full 64 lower-case hex digits; capitals are refused.
 */
const ledgerMedia = z.object({
  id: mediaId,
  sha256: z.string().regex(/^[0-9a-f]{64}$/),
  url: z.string(),
  uploadedAt: z.string(),
});
export type LedgerMedia = Stored<typeof ledgerMedia>;

/**
 * The nullable fields must still be written: a channel without a dueAt key fails, while dueAt:
 * null passes. The textSha256 is any string here, and the example holds just 16 digits.
 */
const ledgerChannel = z.object({
  channelId: identifier,
  service: z.string(),
  state: z.enum(LEDGER_STATES),
  textSha256: z.string(),
  mode: z.enum(["shareNow", "customScheduled"]),
  dueAt: z.string().nullable(),
  postId: z.string().nullable(),
  startedAt: z.string(),
  sentAt: z.string().nullable(),
  externalLink: z.string().nullable(),
  error: z.string().nullable(),
});
export type LedgerChannel = Stored<typeof ledgerChannel>;

/** What was uploaded and sent of one post, so that nothing goes out twice. */
const P18_V1 = z.object({
  schema: z.literal(1),
  media: z.array(ledgerMedia),
  channels: z.array(ledgerChannel),
});
export type PostLedger = Stored<typeof P18_V1>;

/**
 * Returns the path of the first broken rule, upload times before channels, or null when both hold.
 */
function ledgerRules({ media, channels }: PostLedger): PathSegments | null {
  // findIndex gives -1 when every time is good, so the test below is for 0 or more; a plain truth
  // test would miss a fault in the first item.
  const undated = media.findIndex(({ uploadedAt }) => !isInstant(uploadedAt));
  if (undated >= 0) return ["media", undated, "uploadedAt"];
  // Two entries for one channel would leave it unclear whether that channel has had the post.
  const again = firstRepeated(channels.map(({ channelId }) => channelId));
  return again === null ? null : ["channels", again, "channelId"];
}

export const POST_LEDGER = {
  id: "P18",
  file: "published.json",
  root: "postFolder",
  path: "published.json",
  kind: "user",
  shape: "json",
  versions: [
    {
      v: 1,
      field: "schema",
      schema: P18_V1,
      refine: ledgerRules,
      examples: [
        {
          schema: 1,
          media: [
            {
              id: "anh1",
              sha256: "b5bb9d8014a0f9b1d61e21e796d78dccdf1352f23cd32812f4850b878ae4944c",
              url: "https://media.example/anh1.jpg",
              uploadedAt: "2026-03-02T08:15:00.000Z",
            },
          ],
          channels: [
            {
              channelId: "ch-1",
              service: "facebook",
              state: "sent",
              textSha256: "b5bb9d8014a0f9b1",
              mode: "shareNow",
              dueAt: null,
              postId: "p-1",
              startedAt: "2026-03-02T08:15:00.000Z",
              sentAt: "2026-03-02T08:15:09.000Z",
              externalLink: "https://posts.example/p-1",
              error: null,
            },
          ],
        },
      ],
    },
  ],
  writer: "src/main/services/publish",
  visible: "banner",
  since: "v0.4.2",
} as const satisfies PersistedRow;
