const HOUR = 3_600_000;

/** A time stamp that many hours before now: what people see is "3 giờ", not a date. */
export const hoursAgo = (hours: number): string =>
  new Date(Date.now() - hours * HOUR).toISOString();
export const daysAgo = (days: number): string => hoursAgo(24 * days);
export const inHours = (hours: number): string => hoursAgo(-hours);
