/*
 * Writes a moment out in Russian, with weekday, date, time and UTC offset; null or undefined gives
 * the current time.
 */
import dayjs from 'dayjs';
import 'dayjs/locale/ru';
import localizedFormat from 'dayjs/plugin/localizedFormat';

dayjs.extend(localizedFormat);

/** "среда, 7 июня 2023 г., 9:05+03:00" */
export const momentInWords = (moment?: string | null): string =>
  dayjs(moment ?? undefined)
    .locale('ru')
    .format('LLLLZ');
