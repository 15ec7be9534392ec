import type { DateOrIso } from '../../types/fileInfo';

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/** "Tue May 01 1990 00:00:00 GMT+0400 (…)". The date is read from the text, so the time zone does not change it. */
const NAMED = /^[a-z]{3} ([a-z]{3}) (\d\d) (\d{4}) /i;
const ISO = /^(\d{4})-(\d\d)-(\d\d)(?:T(\d\d))?/;

/**
 * A birthday that is stored as an ISO time is midnight in an unknown time zone. In Moscow, for instance, that is 21:00 UTC of the
 * day before. So from this hour on, the next day is meant: 10:00 UTC is midnight at UTC+14, the first time zone to reach a new
 * day.
 */
const FIRST_HOUR_OF_NEXT_DAY = 10;

/**
 * Returns the stored day in the local time zone, or undefined if the value is not a date. For texts in the formats above, this
 * is the start of the day.
 */
export function birthdayOf(value: DateOrIso | number | null | undefined): Date | undefined {
  const text = typeof value === 'string' ? value.trim() : '';
  const [, name, day, year] = NAMED.exec(text) ?? [];
  if (name && MONTHS.includes(name)) return new Date(Number(year), MONTHS.indexOf(name), Number(day));
  const [isoYear, month, date, hour] = (ISO.exec(text) ?? []).slice(1).map(Number);
  if (isoYear) return new Date(isoYear, month! - 1, date! + (hour! >= FIRST_HOUR_OF_NEXT_DAY ? 1 : 0));
  const moment = new Date(value ?? Number.NaN);
  return Number.isNaN(moment.getTime()) ? undefined : moment;
}

/** Returns a birthday in the form in which contacts are stored: "Tue May 01 1990 00:00:00 GMT+0400 (…)". */
export const storedBirthday = (value: DateOrIso | number | null | undefined): string | null =>
  birthdayOf(value)?.toString() ?? null;

/** Returns "1990-05-01". This form is used between processes and for sorting. */
export function isoDay(value: DateOrIso | number | null | undefined): string | undefined {
  const day = birthdayOf(value);
  if (!day) return undefined;
  const two = (number: number): string => String(number).padStart(2, '0');
  return [String(day.getFullYear()).padStart(4, '0'), two(day.getMonth() + 1), two(day.getDate())].join('-');
}
