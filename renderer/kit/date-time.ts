const formatters = new Map<string, Intl.DateTimeFormat>();

/** Making a formatter is slow, and lists ask for hundreds of times. */
function formatterOf(locale: string): Intl.DateTimeFormat {
  let formatter = formatters.get(locale);
  if (!formatter) {
    formatter = new Intl.DateTimeFormat(locale, {
      day: "2-digit",
      month: "2-digit",
      year: "numeric",
      hour: "2-digit",
      minute: "2-digit",
    });
    formatters.set(locale, formatter);
  }
  return formatter;
}

/** Day and time on this computer's clock; what is not a time comes back as it is. */
export function formatDateTime(iso: string, locale: string): string {
  const time = Date.parse(iso);
  return Number.isNaN(time) ? iso : formatterOf(locale).format(time);
}
