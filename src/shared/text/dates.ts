import dayjs from 'dayjs';
import 'dayjs/locale/ru';

type AnyMoment = Date | string | number | null | undefined;

/** Local time in Russian; nothing when there is no moment, or no readable one. */
const written =
  (form: string) =>
  (moment: AnyMoment): string => {
    const time = dayjs(moment ?? Number.NaN);
    return time.isValid() ? time.locale('ru').format(form) : '';
  };

/** "05.03.2024" */
export const shortDate = written('DD.MM.YYYY');

/** "5 марта 2024 г." */
export const longDate = written('D MMMM YYYY [г.]');

/** "5 мар. 2024 г., 9:07" */
export const shortTime = written('D MMM YYYY [г.], H:mm');

/** "5 марта 2024 г., 9:07" */
export const longTime = written('D MMMM YYYY [г.], H:mm');

/** "05.03.2024, 09:07" */
export const numericTime = written('DD.MM.YYYY, HH:mm');

/** "05.03.24 г.", for a narrow column */
export const columnDate = written('DD.MM.YY [г.]');

/** "05.03.24, 09:07", for one below the other */
export const columnTime = written('DD.MM.YY, HH:mm');

/** "05 марта 2024 г. 09:07", in the head of a letter */
export const letterTime = written('DD MMMM YYYY [г.] HH:mm');

/** "вторник, 5 марта 2024 г., 9:07+03:00", for readers who may live elsewhere */
export const timeWithOffset = written('dddd, D MMMM YYYY [г.], H:mmZ');

const timeOfToday = written('HH:mm');
const timeOfThisYear = written('DD MMM HH:mm');
const dayOfAnotherYear = written('DD MMM YYYY');

const dayOfThisYear = written('DD.MM');

/** An event of the program, which may run for days: the time for one of today, else the day. */
export const eventTime = (moment: string, now = dayjs()): string =>
  (dayjs(moment).isSame(now, 'day') ? timeOfToday : dayOfThisYear)(moment);

/** A letter in a list: the time alone for one of today, no year for one of this year. */
export function letterDate(moment: string | null, now = dayjs()): string {
  const date = dayjs(moment ?? Number.NaN);
  if (date.isSame(now, 'day')) return timeOfToday(moment);
  return (date.isSame(now, 'year') ? timeOfThisYear : dayOfAnotherYear)(moment);
}
