import type { Guard } from "./ipc/guard-kit.ts";

const FORM = /^\d{4}-\d{2}-\d{2}$/;

/** A day that the calendar has, as "2028-02-29". */
export const isCalendarDate: Guard<string> = (value): value is string => {
  if (typeof value !== "string" || !FORM.test(value)) return false;
  const midnight = new Date(`${value}T00:00:00Z`);
  // A day past the end of its month reads as one of the next month.
  return !Number.isNaN(midnight.getTime()) && midnight.toISOString().startsWith(value);
};
