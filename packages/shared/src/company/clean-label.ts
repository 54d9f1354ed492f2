import { withinCodePoints } from "../code-points.ts";

// oxlint-disable-next-line no-control-regex -- control characters are what it finds
const CONTROL = /[\u0000-\u001f\u007f-\u009f\u2028\u2029]/;
const LABEL_MAX = 60;

export const holdsControl = (text: string): boolean => CONTROL.test(text);

/** Whether a countdown can carry this name, blanks around it aside. */
export function isCleanLabel(label: string): boolean {
  const name = label.trim();
  return name !== "" && withinCodePoints(name, LABEL_MAX) && !holdsControl(name);
}
