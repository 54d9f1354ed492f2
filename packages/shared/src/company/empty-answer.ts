import { isRecord } from "../ipc/guard-kit.ts";

const saysSomething = (value: unknown): boolean =>
  typeof value === "number" || (typeof value === "string" && value.trim() !== "");

/** Whether a stored answer counts as not given: the one definition for steps, drafts and reviews. */
export function isAnswerEmpty(value: unknown): boolean {
  if (!Array.isArray(value)) return !saysSomething(value);
  return !value.some((row) => isRecord(row) && Object.values(row).some(saysSomething));
}
