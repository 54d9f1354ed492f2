/*
 * Describes post.json, a post with its media, the channels it goes to and those left out. The
 * schema checks each field alone, and manifestRules then checks how the parts refer to each other
 * and whether the due time is usable. The rules run in a fixed order, and the last steps lean on
 * the earlier ones having passed.
 */
import { z } from "zod";
import { MEDIA_ID, isPostText } from "../../publish/post-content.ts";
import { anyJson, codePoints, firstRepeated, units } from "../field-checks.ts";
import type { Stored } from "../field-checks.ts";
import type { PathSegments, PersistedRow } from "../row.ts";

/**
 * The ledger uses this pattern too, so a change here also changes which published.json files pass.
 */
export const mediaId = z.string().regex(MEDIA_ID);
const channelId = codePoints(1, 200);

/** The bare name of a file beside the manifest. By its ending an entry is an image or a video. */
const fileEndingIn = (endings: string) =>
  units(1, 255).regex(
    new RegExp(`^(?!\\.)(?!.*\\.\\.)[^\\\\/:\\u0000-\\u001f]*\\.(?:${endings})$`, "is"),
    { abort: true },
  );

/**
 * The ending is matched without regard to case, so "cà phê muối.JPG" passes. The name may not
 * begin with a dot, hold two dots in a row, or contain a slash, backslash, colon or control
 * character. An image's alt may be absent but not null, unlike a video's.
 */
const image = z.object({
  id: mediaId,
  file: fileEndingIn("jpe?g|png|webp|gif"),
  alt: codePoints(0, 1_000).optional(),
});
/** A video has no description; one that an AI wrote all the same does no harm. */
const video = z.object({ id: mediaId, file: fileEndingIn("mp4|mov"), alt: anyJson.optional() });

/** A post as the AI wrote it. Its texts count code points, like the approval that sends them. */
const P19_V1 = z.object({
  schema: z.literal(1),
  title: codePoints(1, 80),
  media: z
    .array(z.union([image, video]))
    .nullable()
    .optional(),
  channels: z
    .array(
      z.object({
        channelId,
        text: z.string().refine(isPostText),
        media: z.array(mediaId).max(10).nullable().optional(),
        title: codePoints(1, 100).optional(),
        categoryId: z
          .string()
          .regex(/^\d{1,3}$/)
          .optional(),
      }),
    )
    .min(1)
    .max(20),
  skipped: z
    .array(z.object({ channelId, reason: codePoints(1, 200) }))
    .max(20)
    .nullable()
    .optional(),
  dueAt: z
    .string()
    .regex(/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(?::\d{2}(?:\.\d{1,9})?)?(?:Z|[+-]\d{2}:\d{2})$/)
    .nullable()
    .optional(),
});
export type PostManifest = Stored<typeof P19_V1>;

/** An offset can move a four-digit year out of the years that four digits can write. */
const FIRST_MS = Date.parse("0000-01-01T00:00:00.000Z");
/**
 * For example, 9999-12-31T23:59-01:00 is written with four digits but falls in the year 10000 in
 * UTC, so it lies past this limit.
 */
const LAST_MS = Date.parse("9999-12-31T23:59:59.999Z");

/**
 * Returns the path of the first fault found, or null for a good post. Media, channels and skipped
 * may be null or missing where the schema allows it, and then count as empty lists.
 */
function manifestRules(post: PostManifest): PathSegments | null {
  const media = (post.media ?? []).map(({ id }) => id);
  const againMedia = firstRepeated(media);
  if (againMedia !== null) return ["media", againMedia, "id"];

  const channels = post.channels.map((channel) => channel.channelId);
  const againChannel = firstRepeated(channels);
  // Channels are walked in order so that the earliest faulty one is named, whether its id repeats
  // or its media are wrong.
  for (const [position, channel] of post.channels.entries()) {
    if (position === againChannel) return ["channels", position, "channelId"];
    // A channel may use only media that the post lists, each once. With no media in the post, a
    // channel that names any id fails, while an empty or missing list passes.
    const used = channel.media ?? [];
    if (firstRepeated(used) !== null || !used.every((id) => media.includes(id)))
      return ["channels", position, "media"];
  }

  const skipped = (post.skipped ?? []).map((one) => one.channelId);
  // A channel cannot be both posted to and skipped. The ids in channels are known to be unique by
  // now, so a repeat in the joined list falls in the skipped part. With two channels and skipped
  // ids ch-3 and ch-1, the repeat of ch-1 is at 3, and 3 - 2 gives its place in skipped, 1.
  const againSkipped = firstRepeated([...channels, ...skipped]);
  if (againSkipped !== null) return ["skipped", againSkipped - channels.length, "channelId"];

  if (typeof post.dueAt !== "string") return null;
  // A date such as 2026-13-01T10:00Z fits the pattern but parses to NaN. Both comparisons are then
  // false, so it is refused like a time out of range.
  const due = Date.parse(post.dueAt);
  return due >= FIRST_MS && due <= LAST_MS ? null : ["dueAt"];
}

export const POST_MANIFEST = {
  id: "P19",
  file: "post.json",
  root: "postFolder",
  path: "post.json",
  kind: "user",
  shape: "json",
  versions: [
    {
      v: 1,
      field: "schema",
      schema: P19_V1,
      refine: manifestRules,
      examples: [
        {
          schema: 1,
          title: "Khai trương cơ sở hai",
          channels: [{ channelId: "ch-1", text: "Mời cả nhà ghé quán mới ☕" }],
        },
        {
          schema: 1,
          title: "Món mới tháng ba",
          media: [
            { id: "anh1", file: "cà phê muối.JPG", alt: "Một ly cà phê muối" },
            { id: "clip", file: "pha-che.mp4", alt: null },
          ],
          channels: [
            { channelId: "ch-1", text: "Cà phê muối đã có mặt!", media: ["anh1"] },
            {
              channelId: "ch-2",
              text: "Cách pha cà phê muối",
              media: ["clip"],
              title: "Cà phê muối",
              categoryId: "22",
            },
          ],
          skipped: [{ channelId: "ch-3", reason: "Kênh này cần ảnh dọc" }],
          dueAt: "2026-03-05T19:30+07:00",
        },
      ],
    },
  ],
  writer: "external:src/main/services/posting",
  visible: "in place",
  since: "v0.4.2",
} as const satisfies PersistedRow;
