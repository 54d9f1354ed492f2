/*
 * Checks both cutting functions against one table, whose last two columns differ in the rows where
 * a character takes two UTF-16 units.
 */
import { expect, test } from "vitest";
import { cutCodePoints, cutUnits } from "./text-length.ts";

test.each([
  ["phở", 5, "phở", "phở"],
  ["phở bò", 3, "phở", "phở"],
  ["🍜🍜🍜", 2, "🍜🍜", "🍜"],
  ["🍜🍜🍜", 3, "🍜🍜🍜", "🍜"],
  ["a🍜b", 2, "a🍜", "a"],
  ["a🍜b", 3, "a🍜b", "a🍜"],
  ["🍜", 1, "🍜", ""],
  ["a", 0, "", ""],
])("%s cut to %i", (text, max, byCodePoints, byUnits) => {
  expect(cutCodePoints(text, max)).toBe(byCodePoints);
  expect(cutUnits(text, max)).toBe(byUnits);
});
