const formatters = new Map<string, Intl.NumberFormat>();

/** A number as it is written there. Making a formatter is slow, and a long chat asks for thousands. */
export function formatNumber(value: number, locale: string): string {
  let formatter = formatters.get(locale);
  if (!formatter) formatters.set(locale, (formatter = new Intl.NumberFormat(locale)));
  return formatter.format(value);
}

/** A sum that is often far below a cent: four decimals, and "<0.0001" for what is left of nothing. */
export function formatUsd(amount: number, locale: string): string {
  const mark = /^vi/i.test(locale) ? "," : ".";
  const parts = Math.round(Number((amount * 10_000).toPrecision(12)));
  if (parts === 0 && amount > 0) return `<0${mark}0001`;
  const digits = String(parts).padStart(5, "0");
  return `${digits.slice(0, -4)}${mark}${digits.slice(-4)}`;
}
