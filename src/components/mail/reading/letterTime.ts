import dayjs from 'dayjs';
import 'dayjs/locale/ru';

/** "07 июня 2023 г. 09:05", local time. */
export const letterTime = (moment: string): string =>
  dayjs(moment).locale('ru').format('DD MMMM YYYY [г.] HH:mm');
