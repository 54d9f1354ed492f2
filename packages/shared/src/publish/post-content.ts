import { withinCodePoints } from "../text-length.ts";
import { matching, str, where } from "../ipc/guard-kit.ts";
import type { Guard } from "../ipc/guard-kit.ts";

/** The longest post text, in code points. */
export const POST_TEXT_MAX = 25_000;

/** The one rule for a post's text, from the draft to the sent post. */
export const isPostText: Guard<string> = (value): value is string =>
  value !== "" && withinCodePoints(value, POST_TEXT_MAX);

/** Names one medium of a post, whatever its file is called. */
export const MEDIA_ID = /^[a-z0-9_-]{1,20}$/;
export const mediaId = matching(MEDIA_ID);

/** The longest base64 text of an added image, in units: just above that of 8 MiB. */
export const IMAGE_BASE64_MAX = 11_200_000;

/** An image of a post as a data URL. */
export const imageUrl = str(1, IMAGE_BASE64_MAX + 100);

/** The bare name of an image or video in the posting workspace. */
export const MEDIA_FILE_NAME = /^[A-Za-z0-9._-]{1,120}$/;

export const mediaName = where(
  str(),
  (name) => MEDIA_FILE_NAME.test(name) && !name.startsWith("."),
);

/** The AI tools offered for making an image, first to last. */
export const IMAGE_PROVIDERS = ["antigravity", "codex", "claude"] as const;
export type ImageProvider = (typeof IMAGE_PROVIDERS)[number];
