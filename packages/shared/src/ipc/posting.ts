/** The posting workspace: what its pages ask for, and what they are answered. */
import { HELD_VIEW_PROBLEMS } from "../publish/held-post.ts";
import { IMAGE_BASE64_MAX, IMAGE_PROVIDERS, imageUrl, mediaName } from "../publish/post-content.ts";
import { distinct, empty, id, time } from "./fields.ts";
import { arrayOf, bool, literal, num, object, oneOf, str, tagged, where } from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";

/** The internal project in which the chats that write posts run. */
export const POSTING_PROJECT_ID = "posting";

/** The state of a post in the posting workspace's list. */
export const POSTING_POST_STATES = [
  "draft",
  "scheduled",
  "sent",
  "failed",
  "invalid",
  "held",
  "late",
] as const;
/**
 * Derived from the list that the row guard also uses, so a state added there reaches both the type
 * and the check.
 */
export type PostingPostState = (typeof POSTING_POST_STATES)[number];

/**
 * The limit counts the text as sent, blanks at its ends included; `trim` only decides whether
 * anything is left, and the text itself stays unchanged.
 */
const readyText = where(str(1, 16_000), (text) => text.trim() !== "");

/**
 * A post has to carry `images` even when there are none, as an empty list, while `video` may be
 * left out. Nothing here ties the two together: a post with neither passes, and so does one with
 * both. Channels are 1 to 20 and images up to 10, without repeats.
 */
export const postingRequestValidators = {
  "posting.open": empty,
  "posting.providers": empty,
  "posting.list": empty,
  "posting.styles": empty,
  "posting.image.preview": object({ file: str() }),
  "posting.image.add": object({ fileName: str(), dataBase64: str(1, IMAGE_BASE64_MAX) }),
  "posting.image.generate": object({ profileId: id, prompt: str(1, 500) }),
  "posting.video.add": object({}, { hasVideo: bool }),
  "posting.post.create": object(
    {
      text: readyText,
      channelIds: distinct(id, 1, 20),
      images: distinct(mediaName, 0, 10),
    },
    { video: mediaName },
  ),
};

/** One row of the posting window's list; a held post may lie in another project. */
export const isPostingPost = object(
  {
    path: str(1, 1_024),
    title: str(0, 1_000),
    state: oneOf(POSTING_POST_STATES),
    services: arrayOf(str(1, 100), 50),
  },
  {
    dueAt: time,
    error: str(0, 4_000),
    sentAt: time,
    holdProblem: oneOf([...HELD_VIEW_PROBLEMS, "unreadable"]),
    projectId: id,
    projectTitle: str(0, 1_000),
  },
);
export type PostingPost = Guarded<typeof isPostingPost>;

const isPostingStyle = object({ id: str(1, 64), trade: str(1, 64) });
export type PostingStyle = Guarded<typeof isPostingStyle>;

/**
 * `status` picks the form, and each form refuses the fields of the others: `bytes` belongs to an
 * added video, `key` to a refused one.
 */
export const isVideoResult = tagged("status", {
  added: object({ status: literal("added"), file: str(), name: str(), bytes: num }),
  cancelled: object({ status: literal("cancelled") }),
  refused: object({ status: literal("refused"), key: str() }),
});
export type VideoAddResult = Guarded<typeof isVideoResult>;

/**
 * The upper limit follows the provider list, so it grows with it. Repeats are not refused, only
 * more entries than there are providers; an empty list passes.
 */
const imageProviders = arrayOf(oneOf(IMAGE_PROVIDERS), IMAGE_PROVIDERS.length);
/**
 * Uploaded and generated images share this answer, so a change here affects both channels.
 */
const addedImage = object({ file: str() });

/**
 * These guards refuse unlisted keys as well, so a new answer field has to be added here before an
 * answer may carry it. The explicit 10,000 for posts matters: without it `arrayOf` would stop at
 * 100.
 */
export const postingResponses = {
  "posting.open": object({ projectId: literal(POSTING_PROJECT_ID) }),
  "posting.providers": object({ providers: imageProviders, installed: imageProviders }),
  "posting.list": object({ posts: arrayOf(isPostingPost, 10_000) }),
  "posting.styles": object({ styles: arrayOf(isPostingStyle, 200) }),
  "posting.image.preview": object({ dataUrl: imageUrl }),
  "posting.image.add": addedImage,
  "posting.image.generate": addedImage,
  "posting.video.add": isVideoResult,
  "posting.post.create": object({ path: str(1, 1_024) }),
};
