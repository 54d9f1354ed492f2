/*
 * Runs the rule store against real files, in a data folder obtained anew before each test, and
 * checks the two helpers that compare and move folder paths. The store tests cover a rule's way
 * from adding to removal and the cases in which a new rule is refused.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { normalizeRoot, relocatePath } from "../../approval/rule-folders.ts";
import { dataFolder } from "../../persisted/testing/data-folder.ts";
import { createApprovalRules } from "./approval-rules.ts";

let dir = "";
beforeEach(async () => {
  dir = await dataFolder();
});

const log = { info: () => {}, warn: () => {} };
const refusal = (key: string) => ({ code: "failed", key });

test("a project's rules are kept once, by whatever spelling of its folder", async () => {
  const file = join(dir, "approval-rules.json");
  const rules = createApprovalRules({ file, log });
  const first = await rules.add("C:\\Work\\Shop\\", { kind: "prefix", value: "npm run" });
  // Case, slash direction and a trailing separator make no difference: all these spellings lead to
  // the key "c:\work\shop", and the second add answers the first rule, id included.
  expect(await rules.add("c:/work/shop", { kind: "prefix", value: "npm run" })).toEqual(first);
  expect(await rules.rulesFor("C:\\WORK\\Shop")).toEqual([first]);
  // Rules don't reach across folders: the parent of a project has none of its rules.
  expect(await rules.rulesFor("C:\\Work")).toEqual([]);
  expect((await rules.list()).projects).toMatchObject([{ root: "c:\\work\\shop", name: "shop" }]);
  await rules.remove(first.id);
  expect((await rules.list()).projects).toEqual([]);
  await expect(rules.remove(first.id)).rejects.toMatchObject(refusal("errors.stale"));
});

test("a full project, a bad rule and a damaged file refuse new rules", async () => {
  const file = join(dir, "approval-rules.json");
  const rules = createApprovalRules({ file, log });
  const at = "2026-01-01T00:00:00.000Z";
  // 200 rules are exactly the limit, so one more is too many, while asking for "/7" again still
  // answers the stored rule.
  const full = Array.from({ length: 200 }, (_, n) => ({
    id: `${n}`,
    kind: "read",
    value: `/${n}`,
    at,
  }));
  writeFileSync(file, JSON.stringify({ version: 1, projects: { "/shop": full } }));
  const add = (value: string) => rules.add("/shop", { kind: "read", value });
  expect((await add("/7")).id).toBe("7");
  await expect(add("/new")).rejects.toMatchObject(refusal("approvals.error.too_many"));
  for (const value of ["", "x".repeat(301)])
    await expect(add(value)).rejects.toMatchObject(refusal("ui.error.invalid_request"));
  // With a damaged file, reading finds no rules and adding is refused. The file must keep its
  // content, not be replaced by an empty set.
  writeFileSync(file, "{");
  expect(await rules.rulesFor("/shop")).toEqual([]);
  await expect(add("/7")).rejects.toMatchObject(refusal("errors.unknown"));
  expect(readFileSync(file, "utf8")).toBe("{");
});

// Windows paths match in any case, and the remainder keeps its spelling. "..x" is an ordinary
// name, not a step upwards, and "/p2" only begins like "/p" without lying inside it.
test.each([
  ["C:\\p\\Src", "c:\\P", "D:\\copy", "D:\\copy\\Src"],
  ["C:\\p", "C:\\p", "D:\\copy", "D:\\copy"],
  ["C:\\other", "C:\\p", "D:\\copy", null],
  ["/p/..x", "/p", "/copy", "/copy/..x"],
  ["/p2", "/p", "/copy", null],
])("%s moves with %s to %s: %s", (path, from, to, moved) =>
  expect(relocatePath(path, from, to)).toBe(moved),
);

// A trailing separator goes, except where it is the root itself. Only the Windows path is
// lowercased.
test.each([
  ["C:\\", "c:\\"],
  ["/Work/", "/Work"],
  ["/", "/"],
])("the key of %s", (folder, key) => expect(normalizeRoot(folder)).toBe(key));
