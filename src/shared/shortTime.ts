import dayjs from 'dayjs';
import 'dayjs/locale/ru';
import type { Moment } from '../types/fileInfo';

/** "5 мар. 2024 г., 9:07", local time. */
export const shortTime = (moment: Moment): string =>
  dayjs(moment).locale('ru').format('D MMM YYYY [г.], H:mm');
