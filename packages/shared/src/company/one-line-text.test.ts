/*
 * Checks cleanLabel's trimming and its refusals; sixty emoji, 120 UTF-16 units, still pass as 60
 * code points.
 */
import { expect, test } from "vitest";
import { cleanLabel } from "./one-line-text.ts";

test.each([
  [" Khai trương ", "Khai trương"],
  ["🎉".repeat(60), "🎉".repeat(60)],
  ["a".repeat(61), null],
  [" \u00a0", null],
  ["two\nlines", null],
  ["two\u2028lines", null],
])("label %j is kept as %j", (text, label) => {
  expect(cleanLabel(text)).toBe(label);
});
