/*
 * Checks how damaged list elements are taken out of a document and put back. The tolerant list
 * sits in a record inside an object, behind an optional wrapper, so its mark is found only by
 * unwrapping.
 */
import { expect, test } from "vitest";
import { z } from "zod";
import { schemaMarks } from "@app/shared/persisted/field-checks";
import { hasTolerant, restoreElements, splitElements } from "./tolerant-lists.ts";

const grant = z.object({ kind: z.literal("allow"), path: z.string() });
const deny = z.object({ kind: z.literal("forbid"), path: z.string() });
const rules = z.array(
  z.union([
    grant.register(schemaMarks, { effect: "grant" }),
    deny.register(schemaMarks, { effect: "deny" }).optional(),
  ]),
);
const schema = z.object({
  folders: z.record(z.string(), rules.register(schemaMarks, { elements: "tolerant" }).optional()),
});

const good = { kind: "allow", path: "a" };
const split = (...list: readonly unknown[]) =>
  splitElements(schema, { folders: { f: list }, x: 1 });

test("a damaged entry is set aside only when it cannot have forbidden anything", () => {
  const broken = { kind: "allow" };
  expect(split(good, broken, good)).toEqual({
    doc: { folders: { f: [good, good] }, x: 1 },
    skipped: [{ container: ["folders", "f"], at: 1, raw: broken }],
    hard: null,
  });
  // The first names the denying option and the others have no kind, so none is surely a grant. The
  // last `{}` fails too, but `hard` keeps the first place, 1.
  for (const doubtful of [{ kind: "forbid" }, {}, null])
    expect(split(good, doubtful, {}).hard).toEqual(["folders", "f", 1]);
  expect([hasTolerant(schema), hasTolerant(rules.element)]).toEqual([true, false]);
});

test("what was set aside goes back to its place, or behind a list that became shorter", () => {
  const skipped = [
    { container: ["folders", "f"], at: 3, raw: "late" },
    { container: ["folders", "gone"], at: 0, raw: "lost" },
    { container: ["folders", "f"], at: 1, raw: "early" },
  ];
  const value = { folders: { f: [1, 2] } };
  // Lower places go first: "early" at 1 makes three elements, then "late" lands at 3, the end.
  // "lost" has no list to return to.
  expect(restoreElements(value, skipped)).toEqual({ folders: { f: [1, "early", 2, "late"] } });
  expect(value).toEqual({ folders: { f: [1, 2] } });
});
