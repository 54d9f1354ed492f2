import { withinCodePoints } from "../code-points.ts";
import type { Guard } from "../ipc/guard-kit.ts";

/** The longest post text, in code points. */
export const POST_TEXT_MAX = 25_000;

/** The one rule for a post's text, from the draft to the sent post. */
export const isPostText: Guard<string> = (value): value is string =>
  value !== "" && withinCodePoints(value, POST_TEXT_MAX);
