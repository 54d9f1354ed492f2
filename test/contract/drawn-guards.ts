/**
 * The guard kit, with a drawing of every guard it makes: how to make up a value that the guard
 * takes, and where in such a value the records with fixed keys lie. Tests put it in the kit's place.
 */
import type * as GuardKit from "@app/shared/ipc/guard-kit";

type Kit = typeof GuardKit;
type Guard = (value: unknown) => boolean;
export type Plain = Record<string, unknown>;

interface Drawing {
  readonly make: () => unknown;
  readonly records?: (value: unknown) => readonly Plain[];
}

/** The same numbers in every run, so that a failure comes back. */
let seed = 1;
/**
 * A whole number from 0 up to, but not including, `end`. `Math.imul` and `>>> 0` keep the seed
 * within 32 unsigned bits, so the quotient stays below 1. The first call moves the seed from 1 to
 * 1015568748, about 0.236 of the range, so `below(30)` gives 7. Each call moves the shared seed,
 * so an extra draw anywhere changes all later values.
 */
function below(end: number): number {
  seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) >>> 0;
  return Math.floor((seed / 2 ** 32) * end);
}
export const pick = <T>(list: readonly T[]): T => list[below(list.length)]!;
const times = <T>(count: number, make: () => T): T[] => Array.from({ length: count }, make);

/**
 * Thirteen characters stand in the alphabet, which is what `below(13)` counts on: change both
 * together. The length is `min` plus 0 to 29, cut at `max`, so `text(1, 200)` has 1 to 30
 * characters and `text(0, 9)` mostly has 9.
 */
const text = (min: number, max: number): string =>
  times(Math.min(max, min + below(30)), () => "aZ09éĐ _-/.:\n".charAt(below(13))).join("");

/** For guards written by hand, and for forms that a made-up text would hardly ever have. */
const SAMPLES: readonly unknown[] = [
  "a",
  "A-1",
  "a.png",
  "2026-03-02T08:00:00Z",
  "2026-W07",
  "https://example.com/",
  "0123456789ab",
  "0a".repeat(11),
  "0a".repeat(16),
  "0a".repeat(20),
  1,
  300,
  { usd: 1 },
  { unknown: true },
  { dueAt: "2026-03-02T08:00:00Z", channels: ["a"], texts: { a: "" }, refused: {}, gone: ["a"] },
];

/**
 * Keyed by the guard function itself, so a guard is found only through the very instance that
 * `draw` registered.
 */
const drawings = new Map<Guard, Drawing>();

/** A value that the guard takes. */
export function make(guard: Guard): unknown {
  return (drawings.get(guard) ?? fromSamples(guard)).make();
}

/** The records with fixed keys in a value that the guard takes. */
export function recordsIn(guard: Guard, value: unknown): readonly Plain[] {
  // A guard without a drawing yields no records, so nobody looks inside its values.
  return drawings.get(guard)?.records?.(value) ?? [];
}

function fromSamples(guard: Guard): Drawing {
  const known = SAMPLES.filter((value) => guard(value));
  if (known.length === 0) throw new Error("no sample passes this guard: add one");
  return { make: () => pick(known) };
}

/**
 * Draws from the inner guard until the rule agrees too, and turns to the samples after 200 misses.
 */
function keeping(guard: Guard, ruled: Guard): Drawing {
  return {
    make: () => {
      for (let tries = 0; tries < 200; tries++) {
        const value = make(guard);
        if (ruled(value)) return value;
      }
      // Not `make(ruled)`: that would find this same drawing again and never come to an end.
      return fromSamples(ruled).make();
    },
    records: (value) => recordsIn(guard, value),
  };
}

/**
 * Has `min` to `min + 2` items, cut at `max`; with a `min` of 0 the list is sometimes empty.
 */
const list = (item: Guard, min: number, max: number): Drawing => ({
  make: () => times(Math.min(max, min + below(3)), () => make(item)),
  records: (value) => (value as unknown[]).flatMap((element) => recordsIn(item, element)),
});

const choice = (guards: readonly Guard[]): Drawing => ({
  make: () => make(pick(guards)),
  // Which guard made the value is not remembered, so the first one that takes it counts. The value
  // must pass one of them.
  records: (value) =>
    recordsIn(
      guards.find((guard) => guard(value))!,
      value,
    ),
});

/**
 * The real kit still builds each guard, so what is checked stays the kit's own; only the drawing
 * is added.
 */
export function drawn(kit: Kit): Kit {
  const draw = <G extends Guard>(guard: G, drawing: Drawing): G => {
    drawings.set(guard, drawing);
    return guard;
  };
  return {
    ...kit,
    num: draw(kit.num, { make: () => pick([0, -1, 1.5, 480, 1e21]) }),
    bool: draw(kit.bool, { make: () => pick([true, false]) }),
    unknownValue: draw(kit.unknownValue, { make: () => pick([undefined, null, 0, {}, [[]]]) }),
    str: (min = 1, max = 200) => draw(kit.str(min, max), { make: () => text(min, max) }),
    codePoints: (max) => draw(kit.codePoints(max), { make: () => text(1, max) }),
    literal: (expected) => draw(kit.literal(expected), { make: () => expected }),
    oneOf: (values) => draw(kit.oneOf(values), { make: () => pick(values) }),
    // Tries the two ends of the range, where an off-by-one would show.
    whole: (min, max) => draw(kit.whole(min, max), { make: () => pick([min, max ?? min + 1]) }),
    arrayOf: (item, max = 100) => draw(kit.arrayOf(item, max), list(item, 0, max)),
    listOf: (item, min, max) => draw(kit.listOf(item, min, max), list(item, min, max)),
    nullOr: (guard) =>
      draw(kit.nullOr(guard), {
        make: () => (below(3) === 0 ? null : make(guard)),
        records: (value) => (value === null ? [] : recordsIn(guard, value)),
      }),
    recordOf: (item, max) =>
      draw(kit.recordOf(item, max), {
        make: () => Object.fromEntries(times(below(3), () => [text(0, 9), make(item)])),
        // The record itself is not listed, since its keys are free; only records inside its fields
        // are.
        records: (value) =>
          Object.values(value as Plain).flatMap((field) => recordsIn(item, field)),
      }),
    object: (required, optional) => {
      const fields: Readonly<Record<string, Guard>> = { ...required, ...optional };
      return draw(kit.object(required, optional), {
        make: () =>
          Object.fromEntries(
            Object.entries(fields)
              .filter(([key]) => Object.hasOwn(required, key) || below(2) === 0)
              .map(([key, guard]) => [key, make(guard)]),
          ),
        // Lists the object first, then what lies in its fields. Every key must be a described one,
        // so ask before adding an unknown key.
        records: (value) => [
          value as Plain,
          ...Object.entries(value as Plain).flatMap(([key, field]) =>
            field === undefined ? [] : recordsIn(fields[key]!, field),
          ),
        ],
      });
    },
    tagged: (tag, variants) => draw(kit.tagged(tag, variants), choice(Object.values(variants))),
    anyOf: (...guards) => draw(kit.anyOf(...guards), choice(guards)),
    where: (guard, rule) => {
      // Made once, because the same instance must be both the key of the drawing and the test for
      // each try.
      const ruled = kit.where(guard, rule);
      return draw(ruled, keeping(guard, ruled));
    },
  };
}
