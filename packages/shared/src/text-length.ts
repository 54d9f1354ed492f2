/** At most `max` code points. Only texts whose length leaves it open are counted. */
export function withinCodePoints(value: unknown, max: number): value is string {
  if (typeof value !== "string" || value.length > 2 * max) return false;
  if (value.length <= max) return true;
  let points = 0;
  for (const _ of value) points += 1;
  return points <= max;
}

/** The beginning of a text, at most `max` code points long. */
export function cutCodePoints(text: string, max: number): string {
  if (text.length <= max) return text;
  let end = 0;
  for (let points = 0; points < max && end < text.length; points++)
    end += text.codePointAt(end)! > 0xffff ? 2 : 1;
  return text.slice(0, end);
}

/**
 * The beginning of a text, at most `max` UTF-16 units long, with no character cut through. It is
 * within `max` in code points too, so it suits limits of either kind: those of the page boundary
 * count units, those of people's texts count code points.
 */
export function cutUnits(text: string, max: number): string {
  if (text.length <= max) return text;
  const throughCharacter = max > 0 && text.codePointAt(max - 1)! > 0xffff;
  return text.slice(0, throughCharacter ? max - 1 : max);
}
