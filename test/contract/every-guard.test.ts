import { requestValidators, responseValidators } from "@app/shared/ipc/channels";
import { eventGuards, isEventEnvelope } from "@app/shared/ipc/events";
import { isHeldView } from "@app/shared/publish/held-post";
import { expect, test, vi } from "vitest";
import { make, pick, recordsIn } from "./drawn-guards.ts";

vi.mock("@app/shared/ipc/guard-kit", async (original) => {
  const { drawn } = await import("./drawn-guards.ts");
  return drawn(await original());
});

type Guard = (value: unknown) => boolean;
type Row = readonly [name: string, guard: Guard];

const rows = (what: string, table: Readonly<Record<string, Guard>>): readonly Row[] =>
  Object.entries(table).map(([name, guard]) => [`${what} of ${name}`, guard]);

const guards: readonly Row[] = [
  ...rows("request", requestValidators),
  ...rows("answer", responseValidators),
  ...rows("event", eventGuards),
  ["envelope", isEventEnvelope],
  // The card of a post asks it by itself, so that no card that is made up holds one.
  ["hold of a post", isHeldView],
];

/** As a message from another process holds it: a key of its own, whatever its name. */
const setOwn = (record: object, key: string, value: unknown): unknown =>
  Object.defineProperty(record, key, {
    value,
    configurable: true,
    enumerable: true,
    writable: true,
  });

test("every guard takes what it describes, and no unknown key anywhere in it", () => {
  for (const [name, guard] of guards)
    for (let round = 0; round < 40; round++) {
      const value = make(guard);
      if (!guard(value)) expect.fail(`${name} refuses ${JSON.stringify(value)}`);
      for (const record of recordsIn(guard, value)) {
        const key = pick(["unlisted", "__proto__", "constructor"]);
        setOwn(record, key, 1);
        if (guard(value)) expect.fail(`${name} takes ${JSON.stringify(value)}`);
        delete record[key];
      }
    }
});

const LONG = 100_000;

/** Says it has billions of elements, and breaks when somebody walks through them. */
function endlessList(): unknown[] {
  let reads = 0;
  return new Proxy([], {
    get(target, key) {
      reads += 1;
      if (reads > 1_000_000) throw new Error("walked through an endless list");
      return key === "length" ? 2 ** 32 - 1 : Reflect.get(target, key);
    },
  });
}

test("every guard answers yes or no to anything, of any size, in any place", () => {
  const hostile: readonly unknown[] = [
    // Long runs of what patterns take, ended by what they don't: a careless pattern never ends here.
    ...["a", "0", "-", " ", "/", "🍜", "https://a"].map((part) => `${part.repeat(LONG)}\n`),
    endlessList(),
    Object.fromEntries(Array.from({ length: 20_000 }, (_, n) => [n, n])),
    Object.create(null),
    Symbol("symbol"),
    10n,
    Number.NaN,
    undefined,
    null,
    () => true,
  ];
  for (const [name, guard] of guards) {
    for (const value of hostile) expect(guard(value), name).toBeTypeOf("boolean");
    for (let round = 0; round < 4; round++) {
      const value = make(guard);
      for (const record of recordsIn(guard, value))
        for (const [key, good] of Object.entries(record)) {
          for (const bad of hostile) {
            setOwn(record, key, bad);
            if (typeof guard(value) !== "boolean") expect.fail(`${name}: ${key}`);
          }
          setOwn(record, key, good);
        }
    }
  }
});
