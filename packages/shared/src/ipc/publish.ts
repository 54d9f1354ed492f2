/** Posts on their way to the scheduling service: what the pages ask for, and what they are answered. */
import { distinct } from "../publish/distinct-list.ts";
import { isPostText } from "../publish/post-text.ts";
import { empty, id } from "./formats.ts";
import { anyOf, arrayOf, literal, matching, object, recordOf, str } from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";
import { postingRequestValidators } from "./posting.ts";

const postPath = str();
const post = { projectId: id, path: postPath };
const mediaId = matching(/^[a-z0-9_-]{1,20}$/);
const channelIds = arrayOf(id, 20);

/** Now, or at a time. */
const when = anyOf(object({ now: literal(true) }), object({ dueAt: str(1, 64) }));

export const isPostApproveRequest = object(
  {
    ...post,
    channels: channelIds,
    texts: recordOf(isPostText, 20),
    when,
    confirmResend: channelIds,
  },
  {
    boards: recordOf(id, 20),
    removeHeld: distinct(id, 0, 20),
    media: recordOf(distinct(mediaId, 1, 10), 20),
  },
);
export type PostApproveRequest = Guarded<typeof isPostApproveRequest>;

/** The two areas of publishing, the posting workspace first. */
export const publishRequestValidators = {
  ...postingRequestValidators,
  "publish.connections.list": empty,
  "publish.connections.add": object({ key: str(1, 4_096) }),
  "publish.connections.remove": object({ id }),
  "publish.connections.refresh": empty,
  "publish.post.load": object(post),
  "publish.post.media": object({ ...post, mediaId: str(1, 20) }),
  "publish.post.approve": isPostApproveRequest,
  "publish.post.refresh": object(post),
  "publish.post.unhold": object(post),
  "publish.channel.avatar": object({ channelId: id }),
  "publish.metrics.get": object({}, { refresh: literal(true) }),
};
