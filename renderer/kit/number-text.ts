const formatters = new Map<string, Intl.NumberFormat>();

/** A number as it is written there. Making a formatter is slow, and a long chat asks for thousands. */
export function formatNumber(value: number, locale: string): string {
  let formatter = formatters.get(locale);
  if (!formatter) formatters.set(locale, (formatter = new Intl.NumberFormat(locale)));
  return formatter.format(value);
}
