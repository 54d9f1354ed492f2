import { withinCodePoints } from "./text-length.ts";

/** In code points; people see no others. */
export const TITLE_MAX = 80;
// oxlint-disable-next-line no-control-regex -- control characters are what it takes out
const CONTROL = /[\u0000-\u001f\u007f-\u009f]/g;

/** The title of a project or a task as the user typed it, or null when it can't be one. */
export function cleanTitle(typed: string): string | null {
  const title = typed.replace(CONTROL, "").trim();
  return title !== "" && withinCodePoints(title, TITLE_MAX) ? title : null;
}
