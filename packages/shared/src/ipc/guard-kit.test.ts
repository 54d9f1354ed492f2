/*
 * Runs the guard builders on plain values and checks the yes or no they give and, for records, the
 * path that a refusal leaves behind. The first table needs only the answer. The record tests also
 * read `failurePath`, which reports one trail shared by the whole module, so that trail is cleared
 * before each of them.
 */
import { beforeEach, describe, expect, test } from "vitest";
import {
  anyOf,
  arrayOf,
  bool,
  codePoints,
  failurePath,
  listOf,
  literal,
  num,
  object,
  oneOf,
  recordOf,
  resetFailurePath,
  str,
  tagged,
  unknownValue,
} from "./guard-kit.ts";
import type { Guard } from "./guard-kit.ts";

/**
 * One key more than the 10,000 that `recordOf` takes by default; its values are valid numbers, so
 * only the count can refuse it.
 */
const many = Object.fromEntries(Array.from({ length: 10_001 }, (_, n) => [`k${n}`, n]));
const shape = tagged("kind", { a: object({ kind: literal("a") }) });

// The words "length" and "toString" exist on built-in objects. They are refused because `oneOf`
// looks in a Set and `tagged` in a Map, where inherited names don't count.
test.each<readonly [what: string, guard: Guard<unknown>, yes: readonly unknown[], no: unknown[]]>([
  ["a text", str(), ["a", "a".repeat(200)], ["", "a".repeat(201), 1, null, undefined]],
  ["an emoji as two units", str(1, 2), ["🍜"], ["🍜a"]],
  ["an emoji as one code point", codePoints(2), ["🍜🍜", "a"], ["", "🍜🍜a", "abc"]],
  ["a number", num, [0, -3, 1.5], [Number.NaN, Number.POSITIVE_INFINITY, "1", null, true]],
  ["a literal", literal(1), [1], ["1", true]],
  ["a word of a list", oneOf(["add", "remove"]), ["add"], ["Add", " add", 0, "length"]],
  ["a short list", arrayOf(num, 2), [[], [1, 2]], [[1, 2, 3], ["1"], { length: 0 }]],
  ["a list that has to hold something", listOf(num, 1, 2), [[1]], [[], [1, 2, 3]]],
  ["a map", recordOf(num), [{}, { any: 1 }], [many, [], null, { any: "1" }]],
  ["one of several forms", shape, [{ kind: "a" }], [{ kind: "b" }, { kind: "toString" }, {}, null]],
])("%s", (_what, guard, yes, no) => {
  for (const value of yes) expect(guard(value), JSON.stringify(value)).toBe(true);
  // `JSON.stringify` gives undefined for undefined, hence the `?.`; the cut keeps the 10,001 keys
  // of `many` out of the test's message.
  for (const value of no) expect(guard(value), JSON.stringify(value)?.slice(0, 60)).toBe(false);
});

describe("a record", () => {
  // `failAt` puts its key in front of the trail already there, so a leftover "a" would turn an
  // expected "b" into "b.a".
  beforeEach(resetFailurePath);

  const one = object({ a: num });
  const nested = object({ files: arrayOf(object({ name: str() })) }, { note: str() });

  // A list adds no index to the path: a bad name in the second file gives "files.name". With an
  // unknown key beside it, `object` first puts back the trail from before the record, so the
  // result is "b" and not "b.files.name".
  test.each<readonly [what: string, guard: Guard<unknown>, value: unknown, path: string]>([
    ["with an unknown key beside a good one", one, { a: 1, b: 2 }, "b"],
    ["with an unknown key in place of the good one", one, { b: 2 }, "b"],
    ["with an unknown key after a wrong one", nested, { files: [{ name: "" }], b: 2 }, "b"],
    ["without its key", one, {}, "a"],
    ["with a required key that holds nothing", one, { a: undefined }, "a"],
    ["that inherits its key", one, Object.create({ a: 1 }), "a"],
    ["with an optional key that is null", nested, { files: [], note: null }, "note"],
    ["with a fault inside", nested, { files: [{ name: "x" }, { name: "" }] }, "files.name"],
    ["that is a list", one, [], ""],
    ["that is null", one, null, ""],
  ])("%s names its first fault", (_what, guard, value, path) => {
    expect(guard(value)).toBe(false);
    expect(failurePath()).toBe(path);
  });

  // An optional key that holds undefined skips its guard but still counts as found, so the final
  // key count agrees. A required key has to be present, yet may hold undefined if its guard takes
  // that.
  test.each<readonly [what: string, guard: Guard<unknown>, value: unknown]>([
    ["an optional key without a value", nested, { files: [], note: undefined }],
    ["a key of any value without a value", object({ x: unknownValue }), { x: undefined }],
    ["the later of two forms", anyOf(one, object({ b: bool })), { b: true }],
  ])("may hold %s", (_what, guard, value) => {
    expect(guard(value)).toBe(true);
  });

  test("deep in a hostile one, the path stays short", () => {
    const key = "k".repeat(70);
    expect(object({ [key]: object({ [key]: num }) })({ [key]: { [key]: "1" } })).toBe(false);
    // The inner key leaves 70 characters; with the outer key and the dot it would be 141, which
    // `failAt` cuts to 120 from the front.
    expect(failurePath()).toBe(`${key}.${key}`.slice(0, 120));
  });
});
