import dayjs from 'dayjs';
import 'dayjs/locale/ru';

/** The time alone for a letter of today, no year for one of this year. */
export function letterDate(moment: string | null, now = dayjs()): string {
  const date = dayjs(moment ?? Number.NaN).locale('ru');
  if (!date.isValid()) return '';
  if (date.isSame(now, 'day')) return date.format('HH:mm');
  return date.format(date.isSame(now, 'year') ? 'DD MMM HH:mm' : 'DD MMM YYYY');
}
