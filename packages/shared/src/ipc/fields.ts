/** Fields that the requests, answers and stored records of several areas have. */
import { PROVIDERS } from "../runs/run-events.ts";
import { listOf, object, oneOf, str, where } from "./guard-kit.ts";
import type { Guard } from "./guard-kit.ts";

export const id = str();
export const label = str();
export const longText = str(1, 20_000);

/** A point in time, as its service wrote it. */
export const time = str(1, 64);

/** A file by its path inside a project folder. */
export const filePath = str(1, 1_024);

/** The type says "no key"; that of `object({})` would let a caller write any. */
export const empty = object({}) as Guard<Readonly<Record<string, never>>>;
export const provider = oneOf(PROVIDERS);
export const ISO_UTC = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(?:\.\d{3})?Z$/;

export const isIsoUtc: Guard<string> = (value): value is string =>
  typeof value === "string" && ISO_UTC.test(value) && !Number.isNaN(Date.parse(value));

/** A list of `min` to `max` elements, no two of them equal. */
/* @__NO_SIDE_EFFECTS__ */
export function distinct<T>(item: Guard<T>, min: number, max: number): Guard<readonly T[]> {
  return where(listOf(item, min, max), (list) => new Set(list).size === list.length);
}
