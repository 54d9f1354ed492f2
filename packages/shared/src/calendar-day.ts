const DAY = /^(\d{4})-(\d{2})-(\d{2})$/;

/** Whether a text such as "2028-02-29" names a real day of the years `from` to `to`. */
export function isCalendarDay(text: string, from = 0, to = 9_999): boolean {
  const [year, month, day] = (DAY.exec(text) ?? []).slice(1).map(Number);
  if (year === undefined || month === undefined || day === undefined) return false;
  if (year < from || year > to || month < 1 || month > 12) return false;
  // The calendar repeats every 400 years; the first hundred years would be taken for 19xx.
  const lastDay = new Date(Date.UTC(2000 + (year % 400), month, 0)).getUTCDate();
  return day >= 1 && day <= lastDay;
}
