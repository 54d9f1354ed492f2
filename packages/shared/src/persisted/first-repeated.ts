/** Where a value first stands that stood in the list before, or null. */
export function firstRepeated(values: readonly string[]): number | null {
  const seen = new Set<string>();
  for (const [position, value] of values.entries()) {
    if (seen.has(value)) return position;
    seen.add(value);
  }
  return null;
}
