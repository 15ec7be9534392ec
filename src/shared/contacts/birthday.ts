import type { Moment } from '../../types/fileInfo';

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/** "Tue May 01 1990 00:00:00 GMT+0400 (…)": the day has its name, which no time zone changes. */
const NAMED = /^[a-z]{3} ([a-z]{3}) (\d\d) (\d{4}) /i;
const ISO = /^(\d{4})-(\d\d)-(\d\d)(?:T(\d\d))?/;

/** ISO times are midnights of some time zone. East of Greenwich they stand in the evening before. */
const FIRST_HOUR_OF_NEXT_DAY = 10;

/** The first moment of the day that a stored text names, in the present time zone; nothing for a text that is no date. */
export function birthdayOf(value: Moment | number | null | undefined): Date | undefined {
  const text = typeof value === 'string' ? value.trim() : '';
  const [, name, day, year] = NAMED.exec(text) ?? [];
  if (name && MONTHS.includes(name)) return new Date(Number(year), MONTHS.indexOf(name), Number(day));
  const [isoYear, month, date, hour] = (ISO.exec(text) ?? []).slice(1).map(Number);
  if (isoYear) return new Date(isoYear, month! - 1, date! + (hour! >= FIRST_HOUR_OF_NEXT_DAY ? 1 : 0));
  const moment = new Date(value ?? Number.NaN);
  return Number.isNaN(moment.getTime()) ? undefined : moment;
}

/** As contacts are stored: with the name of the day. */
export const storedBirthday = (value: Moment | number | null | undefined): string | null =>
  birthdayOf(value)?.toString() ?? null;

/** "1990-05-01", as records carry it between processes and lists sort it. */
export function isoDay(value: Moment | number | null | undefined): string | undefined {
  const day = birthdayOf(value);
  if (!day) return undefined;
  const two = (number: number): string => String(number).padStart(2, '0');
  return [String(day.getFullYear()).padStart(4, '0'), two(day.getMonth() + 1), two(day.getDate())].join('-');
}
