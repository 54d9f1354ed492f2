/*
 * Pins how costs are rounded and written, and that an estimate is null for an unpriced model or a
 * negative count.
 */
import { expect, test } from "vitest";
import { estimateCostUsd, formatCostUsd } from "./cost.ts";

test.each([
  [0, "en", "0.0000"],
  [0.00004, "en", "<0.0001"],
  [0.00005, "en", "0.0001"],
  [1.23456, "vi-VN", "1,2346"],
  [12, "en", "12.0000"],
])("%d dollars in %s read %s", (usd, locale, text) => {
  expect(formatCostUsd(usd, locale)).toBe(text);
});

test("an unknown cost is never told as 0", () => {
  const tokens = { inTok: 1_000_000, outTok: 1_000_000, cacheTok: 0 };
  // 0.2 for input plus 1.2 for output, found despite spaces and capitals.
  expect(estimateCostUsd(" GPT-5.6-Luna ", tokens)).toBeCloseTo(1.4);
  expect(estimateCostUsd("constructor", tokens)).toBeNull();
  expect(estimateCostUsd("gpt-5.6-luna", { ...tokens, inTok: -1 })).toBeNull();
});
