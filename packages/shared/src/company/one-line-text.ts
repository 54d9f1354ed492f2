import { withinCodePoints } from "../text-length.ts";

// oxlint-disable-next-line no-control-regex -- control characters are what it looks for
const CONTROL = /[\u0000-\u001f\u007f-\u009f\u2028\u2029]/;

/** Control characters, line breaks of every kind among them. */
export const hasControlCharacter = (text: string): boolean => CONTROL.test(text);

const LABEL_MAX = 60;

/** A countdown's label as it is stored: trimmed, one line of 1 to 60 code points; else null. */
export function cleanLabel(text: string): string | null {
  const label = text.trim();
  const clean = label !== "" && withinCodePoints(label, LABEL_MAX) && !hasControlCharacter(label);
  return clean ? label : null;
}
