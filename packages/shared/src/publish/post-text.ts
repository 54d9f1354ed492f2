import type { Guard } from "../ipc/guard-kit.ts";

/** The longest post text, in code points. */
export const POST_TEXT_MAX = 25_000;

/** No more code points than a post may have: the one rule for its text, from the draft to the sent post. */
export function fitsPostText(text: string): boolean {
  if (text.length <= POST_TEXT_MAX) return true;
  if (text.length > 2 * POST_TEXT_MAX) return false;
  let points = 0;
  for (const _ of text) points += 1;
  return points <= POST_TEXT_MAX;
}

export const isPostText: Guard<string> = (value): value is string =>
  typeof value === "string" && value !== "" && fitsPostText(value);
