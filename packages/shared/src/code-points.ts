/** At most `max` code points. Only texts whose length leaves it open are counted. */
export function withinCodePoints(value: unknown, max: number): value is string {
  if (typeof value !== "string" || value.length > 2 * max) return false;
  if (value.length <= max) return true;
  let points = 0;
  for (const _ of value) points += 1;
  return points <= max;
}
