import { isRecord } from "./ipc/guard-kit.ts";

// What tools and people have written is read defensively: a field of the wrong type counts as absent.

export type JsonRecord = Readonly<Record<string, unknown>>;

/** The JSON object that the text holds, or null. */
export function parseRecord(text: unknown): JsonRecord | null {
  if (typeof text !== "string") return null;
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

export const recordOf = (value: unknown): JsonRecord => (isRecord(value) ? value : {});
export const textOf = (value: unknown): string => (typeof value === "string" ? value : "");
export const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
export const countOf = (value: unknown): number =>
  typeof value === "number" && Number.isFinite(value) ? value : 0;

export const isWholeBetween = (value: unknown, min: number, max: number): value is number =>
  Number.isInteger(value) && (value as number) >= min && (value as number) <= max;
