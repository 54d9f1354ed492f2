/*
 * Loads the real rule files from the repository, then a folder without them, to check both the
 * rule text and the logged failure.
 */
import { join } from "node:path";
import { WEIGHT_ORDER, rulesBlock } from "@app/core/rules/rule-pack";
import type { LogFields } from "@app/shared/log";
import { expect, test } from "vitest";
import { loadRulePack } from "./rule-pack.ts";

test("the rules that come with the program read and keep their limits", () => {
  const errors: unknown[] = [];
  const log = { error: (event: string, fields?: LogFields) => void errors.push(event, fields) };
  const pack = loadRulePack(join(import.meta.dirname, "../../../../team/rules"), log);
  // Every weight must leave each role more than 12 lines of rules, even the lightest.
  for (const weight of WEIGHT_ORDER)
    for (const role of ["lead", "builder", "checker"] as const)
      expect(rulesBlock(pack, role, weight, null).split("\n").length).toBeGreaterThan(12);
  expect(() => loadRulePack(import.meta.dirname, log)).toThrow();
  // The path is masked in the log, while the caller still gets the thrown error.
  const message = "ENOENT: no such file or directory, open '<path>'";
  expect(errors).toEqual(["rules_pack_failed", { name: "Error", message }]);
});
