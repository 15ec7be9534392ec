import dayjs from 'dayjs';
import 'dayjs/locale/ru';
import type { Moment } from '../types/fileInfo';

/** "14 марта 1987 г."; nothing for a text that is no date. */
export function longDate(moment: Moment | number | null | undefined): string {
  const date = dayjs(moment ?? Number.NaN);
  return date.isValid() ? date.locale('ru').format('D MMMM YYYY [г.]') : '';
}
