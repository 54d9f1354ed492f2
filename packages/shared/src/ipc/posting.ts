/** The posting workspace: what its pages ask for, and what they are answered. */
import { distinct } from "../publish/distinct-list.ts";
import { IMAGE_BASE64_MAX, mediaName } from "../publish/posting-media.ts";
import { empty, id } from "./formats.ts";
import { bool, object, str, where } from "./guard-kit.ts";

const readyText = where(str(1, 16_000), (text) => text.trim() !== "");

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
