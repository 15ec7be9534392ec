import dayjs from 'dayjs';
import 'dayjs/locale/ru';
import type { Moment } from '../types/fileInfo';

/** "5 марта 2024 г., 9:07", local time. */
export const longTime = (moment: Moment): string =>
  dayjs(moment).locale('ru').format('D MMMM YYYY [г.], H:mm');
