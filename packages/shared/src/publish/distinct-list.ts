import { listOf, where } from "../ipc/guard-kit.ts";
import type { Guard } from "../ipc/guard-kit.ts";

/** A list of `min` to `max` elements, no two of them equal. */
export function distinct<T>(item: Guard<T>, min: number, max: number): Guard<readonly T[]> {
  return where(listOf(item, min, max), (list) => new Set(list).size === list.length);
}
