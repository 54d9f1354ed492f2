import type { JsonRecord } from "../foreign-json.ts";
import { isRecord } from "../ipc/guard-kit.ts";

/**
 * An upgrade from the version that `before` tells. Anything else comes back as it is, for the check
 * after the step to refuse.
 */
export function upgradeStep(
  before: Readonly<Record<string, number>>,
  change: (document: JsonRecord) => JsonRecord,
): (document: unknown) => unknown {
  const told = Object.entries(before);
  return (document) =>
    isRecord(document) && told.every(([field, v]) => document[field] === v)
      ? change(document)
      : document;
}

/** The list with `change` made to each of its records; anything but a list stays as it is. */
export const eachRecord = (list: unknown, change: (record: JsonRecord) => JsonRecord): unknown =>
  Array.isArray(list) ? list.map((one) => (isRecord(one) ? change(one) : one)) : list;

export const without = (record: JsonRecord, ...fields: readonly string[]): JsonRecord =>
  Object.fromEntries(Object.entries(record).filter(([field]) => !fields.includes(field)));
