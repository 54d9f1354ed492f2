import { z } from "zod";
import { isCalendarDay } from "../calendar-day.ts";

type Frozen<T> = T extends readonly (infer Element)[]
  ? readonly Frozen<Element>[]
  : T extends object
    ? { readonly [Key in keyof T]: Frozen<T[Key]> }
    : T;

/** The document that a schema answers. */
export type Stored<S extends z.ZodType> = Frozen<z.output<S>>;

/** A text of `min` to `max` UTF-16 units. */
export const units = (min: number, max: number) =>
  // Zod's own bounds count code points.
  z.string().refine((text) => text.length >= min && text.length <= max);

/** A text of `min` to `max` code points. */
export const codePoints = (min: number, max: number) => z.string().min(min).max(max);

export const identifier = z.string().min(1);
export const yes = z.literal(true);

/** A whole number of any size: every number beyond 2^53 is whole, and older files hold such ones. */
export const exactInt = z.number().refine((value) => Number.isInteger(value));
export const countFrom = (floor: number) => exactInt.refine((value) => value >= floor);
export const count = countFrom(0);

const UTC_TIME = /^\d{4}-\d{2}-\d{2}T(?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d(?:\.\d+)?)?Z$/;

/** A point in time in UTC, to the minute or finer. */
export const utcDateTime = z
  .string()
  .refine((text) => UTC_TIME.test(text) && isCalendarDay(text.slice(0, 10)));

/** Whether a text names a point in time, in whatever zone. */
export const isInstant = (text: string): boolean => !Number.isNaN(Date.parse(text));

/** The time in a file that was made afresh: nothing was done yet. */
export const LONG_AGO = "1970-01-01T00:00:00.000Z";

const MAX_NESTING = 500;

/** A document that would overflow the stack of whoever walks or writes it. */
export class NestedTooDeep extends Error {
  override readonly name = "NestedTooDeep";
}

function holdDepth(value: unknown, depth = 0): void {
  if (typeof value !== "object" || value === null) return;
  if (depth >= MAX_NESTING) throw new NestedTooDeep();
  for (const member of Object.values(value)) holdDepth(member, depth + 1);
}

/** Any JSON value, kept as it stands. */
export const anyJson = z.unknown().refine((value) => {
  holdDepth(value);
  return true;
});

/** Where a value first stands that stood in the list before, or null. */
export function firstRepeated(values: readonly string[]): number | null {
  const seen = new Set<string>();
  for (const [position, value] of values.entries()) {
    if (seen.has(value)) return position;
    seen.add(value);
  }
  return null;
}

/** What a schema says about itself to the store; it never changes what passes. */
export interface SchemaMarks {
  /** On a list: an element that fails its check is set aside instead of refusing the file. */
  readonly elements?: "tolerant";
  /** On an alternative of such a list's elements: what an entry of this kind does to permissions. */
  readonly effect?: "grant" | "deny";
}

export const schemaMarks = z.registry<SchemaMarks>();
