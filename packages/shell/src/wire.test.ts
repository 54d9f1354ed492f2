/*
 * Checks that payloads survive encoding, a trip through JSON text and decoding, and that long
 * texts come back whole from their pieces. The tests share one wire, so its stream numbers run on
 * from test to test.
 */
import { expect, test } from "vitest";
import { createWire, nodeBase64, type Mark } from "./wire.ts";

const wire = createWire(nodeBase64);

/** What arrives when this is sent. */
function sent(payload: unknown): unknown {
  const [plain, marks] = JSON.parse(JSON.stringify(wire.encode(payload))) as [unknown, Mark[]];
  return wire.decode(plain, marks);
}

test.each([
  ["nothing at all", undefined],
  ["bytes by themselves", new Uint8Array([0, 1, 254, 255])],
  ["plain data", { a: [1, "x", null, { b: true }], text: "Đà Lạt 🥮 \ud83d" }],
  ["keys without a value", { a: undefined, b: { c: undefined, d: 1 }, e: [undefined, 2] }],
  ["bytes deep within", { files: [{ name: "a", bytes: new Uint8Array([7]) }, undefined] }],
  ["names that objects have anyway", JSON.parse(`{ "__proto__": { "x": 1 }, "toString": 2 }`)],
])("%s arrives whole", (_name, payload) => {
  // The strict comparison tells a key holding undefined from an absent key, so a lost mark fails
  // here.
  expect(sent(payload)).toStrictEqual(payload);
});

test("sending changes nothing in what is sent", () => {
  const bytes = new Uint8Array([1]);
  const payload = { list: [{ bytes }] };
  sent(payload);
  expect(payload.list[0]?.bytes).toBe(bytes);
});

test("marks from the other side cannot reach a prototype", () => {
  wire.decode({}, [[["__proto__", "owned"], "AQ=="]]);
  wire.decode({}, [[["constructor", "prototype", "owned"], "AQ=="]]);
  expect(({} as { owned?: unknown }).owned).toBeUndefined();
});

test("long texts travel in pieces that never cut a character, and may mix on the way", () => {
  // The moon cake takes two code units, so its pairs start at odd offsets in the first text and at
  // even ones in the second. A plain cut after 65,536 units would split a pair in the first only.
  const texts = ["a", "ab"].map((start) => start + "🥮".repeat(200_000));
  const [one = [], two = []] = texts.map((text) => wire.cut(text));
  expect(one.length).toBeGreaterThan(2);
  // encodeURIComponent throws on half a surrogate pair.
  for (const piece of [...one, ...two]) expect(() => encodeURIComponent(piece)).not.toThrow();
  const whole = one.flatMap((piece, index) => [wire.join(piece), wire.join(two[index] ?? "")]);
  expect(whole.filter((text) => text !== null)).toEqual(texts);
});
