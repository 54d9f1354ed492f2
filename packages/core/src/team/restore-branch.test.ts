/*
 * Checks that an offset of 420 minutes carries 19:03:05 on New Year's Eve to 02:03:05 next year.
 */
import { expect, test } from "vitest";
import { restoreBranchName } from "./restore-branch.ts";

test("the branch is named by the user's own clock", () => {
  const evening = Date.UTC(2026, 11, 31, 19, 3, 5);
  expect(restoreBranchName(evening, 420)).toBe("restore/20270101-020305");
  expect(restoreBranchName(evening, 0)).toBe("restore/20261231-190305");
});
