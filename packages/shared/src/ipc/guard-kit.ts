import { withinCodePoints } from "../text-length.ts";

/**
 * The guards of everything that crosses the page boundary.
 *
 * A guard says yes or no to one value; it repairs nothing. Its type is the type of the record it
 * accepts (`Guarded<typeof guard>`), so a record's shape is written once, here, as a guard.
 *
 * What makes a guard is marked as free of side effects: a page that needs one list of an area is
 * then built without the area's guards.
 */
export type Guard<T> = (value: unknown) => value is T;

/** The type that a guard accepts. */
export type Guarded<G> = G extends ((value: unknown) => value is infer T) ? T : never;

type Table = Readonly<Record<string, Guard<unknown>>>;
/** Written this way, an editor shows the record's fields, not how its type was put together. */
type Flat<T> = T extends infer U ? { [K in keyof U]: U[K] } : never;

/** A record with exactly these keys. */
export type ObjectOf<R extends Table, O extends Table> = Flat<
  { readonly [K in keyof R]: Guarded<R[K]> } & { readonly [K in keyof O]?: Guarded<O[K]> }
>;

const PATH_MAX = 120;

/**
 * The keys of the first refusal, outermost first and joined; null before one. One a process: a guard
 * run is synchronous. It is cut as it grows, since most runs are never asked where they failed.
 */
let trail: string | null = null;

export function failAt(key: string): false {
  trail = (trail === null ? key : `${key}.${trail}`).slice(0, PATH_MAX);
  return false;
}

/** Where the last refused value went wrong, without the value; empty when it was refused whole. */
export function failurePath(): string {
  return trail ?? "";
}

export function resetFailurePath(): void {
  trail = null;
}

/** Where the guard refuses the value, "(root)" for the whole of it; null when it takes it. */
export function refusedAt(guard: Guard<unknown>, value: unknown): string | null {
  resetFailurePath();
  return guard(value) ? null : failurePath() || "(root)";
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** A text of `min` to `max` UTF-16 units. */
/* @__NO_SIDE_EFFECTS__ */
export function str(min = 1, max = 200): Guard<string> {
  return (value): value is string =>
    typeof value === "string" && value.length >= min && value.length <= max;
}

/** A text of any length, where its service bounds it. */
export const anyText = str(0, Number.POSITIVE_INFINITY);

/** A text of 1 to `max` code points: an emoji counts once. */
/* @__NO_SIDE_EFFECTS__ */
export function codePoints(max: number): Guard<string> {
  return (value): value is string => value !== "" && withinCodePoints(value, max);
}

export const num: Guard<number> = (value): value is number => Number.isFinite(value);

/** NaN and the infinities included. */
export const anyNumber: Guard<number> = (value): value is number => typeof value === "number";

export const bool: Guard<boolean> = (value): value is boolean => typeof value === "boolean";

/* @__NO_SIDE_EFFECTS__ */
export function literal<const T extends string | number | boolean>(expected: T): Guard<T> {
  return (value): value is T => value === expected;
}

/* @__NO_SIDE_EFFECTS__ */
export function oneOf<const T extends readonly string[]>(values: T): Guard<T[number]> {
  const known: ReadonlySet<unknown> = new Set(values);
  return (value): value is T[number] => typeof value === "string" && known.has(value);
}

/* @__NO_SIDE_EFFECTS__ */
export function arrayOf<T>(item: Guard<T>, max = 100): Guard<readonly T[]> {
  return (value): value is readonly T[] => {
    if (!Array.isArray(value) || value.length > max) return false;
    for (const element of value) if (!item(element)) return false;
    return true;
  };
}

/* @__NO_SIDE_EFFECTS__ */
export function recordOf<T>(item: Guard<T>, max = 10_000): Guard<Readonly<Record<string, T>>> {
  return (value): value is Readonly<Record<string, T>> => {
    if (!isRecord(value)) return false;
    const keys = Object.keys(value);
    if (keys.length > max) return false;
    for (const key of keys) if (!item(value[key])) return false;
    return true;
  };
}

export const unknownValue: Guard<unknown> = (_value): _value is unknown => true;

/** A record with exactly the listed keys: unknown ones are refused first, then missing or wrong ones. */
/* @__NO_SIDE_EFFECTS__ */
export function object<const R extends Table, const O extends Table = {}>(
  required: R,
  optional?: O,
): Guard<ObjectOf<R, O>> {
  const keys = [...Object.keys(required), ...Object.keys(optional ?? {})];
  const guards = [...Object.values(required), ...Object.values(optional ?? {})];
  const must = Object.keys(required).length;
  const listed = new Set(keys);

  /** Fields are judged first, which is quicker; an unknown key still is the one that gets named. */
  function refuse(value: object, key: string, trailBefore: string | null): false {
    const unknown = Object.keys(value).find((own) => !listed.has(own));
    if (unknown !== undefined) trail = trailBefore;
    return failAt(unknown ?? key);
  }

  return (value): value is ObjectOf<R, O> => {
    if (!isRecord(value)) return false;
    const trailBefore = trail;
    let found = 0;
    for (let n = 0; n < keys.length; n++) {
      const key = keys[n]!;
      if (Object.hasOwn(value, key)) {
        found += 1;
        const field = value[key];
        if ((n < must || field !== undefined) && !guards[n]!(field))
          return refuse(value, key, trailBefore);
      } else if (n < must) return refuse(value, key, trailBefore);
    }
    return Object.keys(value).length === found || refuse(value, "", trailBefore);
  };
}

/** The field is null, or passes its guard. */
/* @__NO_SIDE_EFFECTS__ */
export function nullOr<T>(guard: Guard<T>): Guard<T | null> {
  return (value): value is T | null => value === null || guard(value);
}

/** A text that an anchored pattern matches. */
/* @__NO_SIDE_EFFECTS__ */
export function matching(pattern: RegExp): Guard<string> {
  return (value): value is string => typeof value === "string" && pattern.test(value);
}

/** A safe whole number from `min` to `max`. */
/* @__NO_SIDE_EFFECTS__ */
export function whole(min: number, max = Number.MAX_SAFE_INTEGER): Guard<number> {
  return (value): value is number =>
    Number.isSafeInteger(value) && (value as number) >= min && (value as number) <= max;
}

/** A list of `min` to `max` elements. */
/* @__NO_SIDE_EFFECTS__ */
export function listOf<T>(item: Guard<T>, min: number, max: number): Guard<readonly T[]> {
  const within = arrayOf(item, max);
  return (value): value is readonly T[] =>
    Array.isArray(value) && value.length >= min && within(value);
}

/** A record with several forms, told apart by the text of its tag field. */
/* @__NO_SIDE_EFFECTS__ */
export function tagged<K extends string, const V extends Readonly<Record<string, Guard<unknown>>>>(
  tag: K,
  variants: V,
): Guard<Guarded<V[keyof V]>> {
  const known = new Map(Object.entries(variants));
  return (value): value is Guarded<V[keyof V]> => {
    if (!isRecord(value)) return false;
    const name = value[tag];
    const variant = typeof name === "string" ? known.get(name) : undefined;
    return variant !== undefined && variant(value);
  };
}

/** The value passes the guard and, after it, a rule over the accepted value. */
/* @__NO_SIDE_EFFECTS__ */
export function where<T>(guard: Guard<T>, rule: (value: T) => boolean): Guard<T> {
  return (value): value is T => guard(value) && rule(value);
}

/** The value passes one of the guards. */
/* @__NO_SIDE_EFFECTS__ */
export function anyOf<const G extends readonly Guard<unknown>[]>(
  ...guards: G
): Guard<Guarded<G[number]>> {
  return (value): value is Guarded<G[number]> => guards.some((guard) => guard(value));
}
