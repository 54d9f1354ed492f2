/** Posts on their way to the scheduling service: what the pages ask for, and what they are answered. */
import { withinCodePoints } from "../text-length.ts";
import { PUBLISH_ERROR_CODES } from "../publish/error-codes.ts";
import { isPostHeldPart } from "../publish/held-post.ts";
import type { PostHeldPart } from "../publish/held-post.ts";
import { isPublishMetricsView } from "../publish/post-metrics.ts";
import { POST_TEXT_MAX, imageUrl, isPostText, mediaId } from "../publish/post-content.ts";
import { distinct, empty, id, time } from "./fields.ts";
import {
  anyOf,
  arrayOf,
  bool,
  literal,
  nullOr,
  num,
  object,
  oneOf,
  recordOf,
  str,
  unknownValue,
  where,
} from "./guard-kit.ts";
import type { Guard, Guarded } from "./guard-kit.ts";

/** The state of a connection; "unreadable": its stored key cannot be decrypted on this computer. */
export const CONNECTION_STATUSES = ["ok", "invalid_key", "unreachable", "unreadable"] as const;
export type ConnectionStatus = (typeof CONNECTION_STATUSES)[number];

/** Services that take a video and no image. */
export const VIDEO_ONLY_SERVICES = ["tiktok", "youtube"] as const;

/** The state of one channel in a post's ledger. */
export const LEDGER_STATES = ["sending", "created", "sent", "error", "unsure"] as const;
export type LedgerState = (typeof LEDGER_STATES)[number];

const postPath = str();
const post = { projectId: id, path: postPath };
const channelIds = arrayOf(id, 20);

/** Now, or at a time. */
const sendTime = anyOf(object({ now: literal(true) }), object({ dueAt: str(1, 64) }));

export const isPostApproveRequest = object(
  {
    ...post,
    channels: channelIds,
    texts: recordOf(isPostText, 20),
    when: sendTime,
    confirmResend: channelIds,
  },
  {
    boards: recordOf(id, 20),
    removeHeld: distinct(id, 0, 20),
    media: recordOf(distinct(mediaId, 1, 10), 20),
  },
);
export type PostApproveRequest = Guarded<typeof isPostApproveRequest>;

export const publishRequestValidators = {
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

const serviceName = str(1, 100);
const shownName = str(0, 500);
const errorCode = oneOf(PUBLISH_ERROR_CODES);

const boards = arrayOf(object({ id, name: shownName }), 500);

const isConnectionChannel = object(
  { id, service: serviceName, name: shownName, supported: bool },
  { boards },
);
export type ConnectionChannel = Guarded<typeof isConnectionChannel>;

/** One connected organisation of the scheduling service. */
export const isConnectionView = object({
  id,
  orgName: shownName,
  status: oneOf(CONNECTION_STATUSES),
  channels: arrayOf(isConnectionChannel, 500),
});
export type ConnectionView = Guarded<typeof isConnectionView>;

/** Measured like the text that was approved: a post that went out must never be reported as failed. */
const shownText: Guard<string> = (value): value is string => withinCodePoints(value, POST_TEXT_MAX);

/** One channel of a post; the nulls are those of a channel that no connection has. */
export const channelPost = object(
  {
    channelId: id,
    service: nullOr(serviceName),
    name: nullOr(shownName),
    connectionId: nullOr(id),
    text: shownText,
    media: arrayOf(id, 20),
    state: oneOf([...LEDGER_STATES, "none"]),
  },
  {
    title: shownName,
    categoryId: id,
    boards,
    blocked: errorCode,
    postId: id,
    dueAt: time,
    sentAt: time,
    externalLink: str(0, 2_048),
    error: str(0, 4_000),
    code: errorCode,
    reason: str(1, 64),
  },
);
export type ChannelPost = Guarded<typeof channelPost>;

const isPostMedium = object({
  id: str(1, 20),
  kind: oneOf(["image", "video"]),
  file: str(0, 1_024),
  bytes: nullOr(num),
  missing: bool,
});
export type PostMedium = Guarded<typeof isPostMedium>;

const postShape = object(
  {
    path: str(1, 1_024),
    title: str(0, 1_000),
    dueAt: nullOr(time),
    media: arrayOf(isPostMedium),
    channels: arrayOf(channelPost),
    sendable: arrayOf(id),
  },
  {
    skipped: arrayOf(object({ channelId: id, reason: str(0, 2_000) })),
    problem: object({ code: literal("invalid_manifest"), field: str(0, 200) }),
    held: unknownValue,
    heldUnreadable: unknownValue,
  },
);

/** The card of one post. */
export type PostView = Omit<Guarded<typeof postShape>, keyof PostHeldPart> & PostHeldPart;
export const isPostView = where(postShape, isPostHeldPart) as Guard<PostView>;

const connections = object({ connections: arrayOf(isConnectionView) });
const card = object({ post: isPostView });

export const publishResponses = {
  "publish.connections.list": connections,
  "publish.connections.add": object({ connection: isConnectionView }),
  "publish.connections.remove": empty,
  "publish.connections.refresh": connections,
  "publish.post.load": card,
  "publish.post.media": object({ dataUrl: imageUrl }),
  "publish.post.approve": card,
  "publish.post.refresh": card,
  "publish.post.unhold": card,
  "publish.channel.avatar": object({ dataUrl: nullOr(imageUrl) }),
  "publish.metrics.get": isPublishMetricsView,
};
