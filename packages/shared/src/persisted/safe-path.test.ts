/*
 * Pins which parts of a place in a document safePath may write out. One schema gathers the kinds
 * that it tells apart, and each table row gives a place and its written form.
 */
import { expect, test } from "vitest";
import { z } from "zod";
import { safePath } from "./safe-path.ts";

const item = z.object({ id: z.string(), kind: z.string().optional() });
const schema = z.object({
  rounds: z.array(z.object({ items: z.array(item).nullable() })),
  byId: z.record(z.string(), item),
  pair: z.tuple([z.string(), item]),
  either: z.union([z.object({ a: item }), z.object({ b: z.string() })]),
  mixed: z.union([z.object({ a: item }), z.record(z.string(), z.string())]),
  both: z.intersection(z.object({ a: item }), z.object({ b: item })),
  open: z.looseObject({ a: item }),
  later: z.lazy(() => item).readonly(),
  anything: z.unknown(),
});

let wrapped: z.ZodType = item;
// The bare item sits 33 wrappers deep, one more than the 32 that safePath opens, so this is the
// smallest count that turns opaque.
for (let times = 0; times < 33; times++) wrapped = wrapped.optional();

// A key is written only if no alternative could hold it as data: "mixed" stars "a" because its
// record branch takes free keys, while "either" has no such branch.
test.each([
  [[], ""],
  [["rounds", 2, "items", 0, "kind"], "rounds.2.items.0.kind"],
  [["rounds", "02", "items"], "rounds.*.*"],
  [["byId", "an@shop.example", "kind"], "byId.*.*"],
  [["pair", 1, "id"], "pair.1.id"],
  [["pair", 2, "id"], "pair.*.*"],
  [["either", "a", "id"], "either.a.id"],
  [["mixed", "a", "id"], "mixed.*.*"],
  [["both", "b", "id"], "both.b.id"],
  [["open", "a", "id"], "open.a.id"],
  [["open", "secret"], "open.*"],
  [["later", "id"], "later.id"],
  [["anything", "secret", "id"], "anything.*.*"],
  [["constructor"], "*"],
])("%j is told as %j", (segments, told) => {
  expect(safePath(schema, segments)).toBe(told);
});

test("a schema wrapped without end is not looked into", () => {
  expect(safePath(wrapped, ["id"])).toBe("*");
});
