import { distinct, id, isIsoUtc } from "../ipc/fields.ts";
import { anyText, isRecord, object, oneOf, recordOf, where } from "../ipc/guard-kit.ts";
import type { Guard, Guarded } from "../ipc/guard-kit.ts";
import { PUBLISH_ERROR_CODES } from "./error-codes.ts";

/** What went wrong with a held approval, as its hold file records it. */
export const HOLD_PROBLEMS = [
  "missed",
  "media_changed",
  "media_missing",
  "post_changed",
  "refused",
] as const;
export type HoldProblem = (typeof HOLD_PROBLEMS)[number];

/** The same as the user sees it; that the post itself is gone is worked out on every reading. */
export const HELD_VIEW_PROBLEMS = [...HOLD_PROBLEMS, "post_missing"] as const;
export type HeldViewProblem = (typeof HELD_VIEW_PROBLEMS)[number];

export const heldViewShape = object(
  {
    dueAt: isIsoUtc,
    channels: distinct(id, 1, 20),
    texts: recordOf(anyText, 20),
  },
  {
    problem: oneOf(HELD_VIEW_PROBLEMS),
    refused: recordOf(oneOf(PUBLISH_ERROR_CODES), 20),
    gone: distinct(id, 1, 20),
  },
);
export type HeldView = Guarded<typeof heldViewShape>;

/** Each held channel has its text, and nothing is said of a channel that isn't held. */
export const isHeldView = where(heldViewShape, ({ channels, texts, refused = {}, gone = [] }) => {
  const held = new Set(channels);
  const worded = Object.keys(texts);
  return (
    worded.length === held.size &&
    [...worded, ...Object.keys(refused), ...gone].every((channel) => held.has(channel))
  );
});

/** The hold of a post card: none, one that can be shown, or one whose file cannot be read. */
export type PostHeldPart =
  | { readonly held?: HeldView; readonly heldUnreadable?: undefined }
  | { readonly held?: undefined; readonly heldUnreadable: true };

export const isPostHeldPart: Guard<PostHeldPart> = (card): card is PostHeldPart => {
  if (!isRecord(card)) return false;
  const held = Object.hasOwn(card, "held") ? card["held"] : undefined;
  const unreadable = Object.hasOwn(card, "heldUnreadable") ? card["heldUnreadable"] : undefined;
  if (unreadable !== undefined) return unreadable === true && held === undefined;
  return held === undefined || isHeldView(held);
};
