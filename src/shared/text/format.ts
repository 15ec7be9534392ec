import { ONE_DAY, ONE_HOUR } from '../../constants/time';

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB'] as const;

export function bytesToSize(bytes: number | undefined, decimals = 2): string {
  if (!bytes) return '0';
  const index = Math.min(Math.floor(Math.log(bytes) / Math.log(1024)), UNITS.length - 1);
  return index <= 0 ? `${bytes} B` : `${(bytes / 1024 ** index).toFixed(decimals)} ${UNITS[index]}`;
}

/** Returns the form of a Russian noun after a number: 21 день, 22 дня, 25 дней. */
export function getDeclination(number: number, [one, few, many]: readonly [string, string, string]): string {
  const rest = Math.abs(number) % 100;
  if (rest >= 5 && rest <= 19) return many;
  const last = rest % 10;
  if (last === 1) return one;
  return last >= 2 && last <= 4 ? few : many;
}

/** Returns the number with a verb and a noun in matching forms: "Найден 21 контакт", "Найдено 2 контакта". */
export const tally = (
  number: number,
  [one, more]: readonly [string, string],
  words: readonly [string, string, string],
): string => `${getDeclination(number, [one, more, more])} ${number} ${getDeclination(number, words)}`;

export const tallyContacts = (number: number, done: readonly [string, string]): string =>
  tally(number, done, ['контакт', 'контакта', 'контактов']);

/** Returns the time until `expTime` (milliseconds since 1970): "2 дня", "23 часа", or an empty text if it has passed. */
export function getTimeLeftString(expTime: number, now = Date.now()): string {
  const left = expTime - now;
  if (!(left > 0)) return '';
  const days = Math.ceil(left / ONE_DAY);
  if (days > 1) return `${days} ${getDeclination(days, ['день', 'дня', 'дней'])}`;
  const hours = Math.floor(left / ONE_HOUR);
  return `${hours} ${getDeclination(hours, ['час', 'часа', 'часов'])}`;
}

export function roundToFixed(number: number, places: number): number {
  return Math.round(number * 10 ** places) / 10 ** places;
}

/** PDF measures: 72 units per inch of 25.4 mm. */
export const docValueToMm = (value: number): number => (value / 72) * 25.4;
export const mmToDocValue = (mm: number): number => (mm / 25.4) * 72;

export const replaceComma = (text: string): string => text.replace(',', '.');

export const trimZerosFirst = (text: string): string => (text.includes('.') ? text : text.replace(/^0+/, ''));
