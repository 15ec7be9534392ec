import dayjs from 'dayjs';
import 'dayjs/locale/ru';

type AnyMoment = Date | string | number | null | undefined;

/** Returns a function that formats local times in Russian. It returns an empty text for missing and invalid times. */
const formatter =
  (form: string) =>
  (moment: AnyMoment): string => {
    const time = dayjs(moment ?? Number.NaN);
    return time.isValid() ? time.locale('ru').format(form) : '';
  };

/** "05.03.2024" */
export const shortDate = formatter('DD.MM.YYYY');

/** "5 марта 2024 г." */
export const longDate = formatter('D MMMM YYYY [г.]');

/** "5 мар. 2024 г., 9:07" */
export const shortTime = formatter('D MMM YYYY [г.], H:mm');

/** "5 марта 2024 г., 9:07" */
export const longTime = formatter('D MMMM YYYY [г.], H:mm');

/** "05.03.2024, 09:07" */
export const numericTime = formatter('DD.MM.YYYY, HH:mm');

/** "05.03.24 г.", for a narrow column */
export const columnDate = formatter('DD.MM.YY [г.]');

/** "05.03.24, 09:07", for a column of times */
export const columnTime = formatter('DD.MM.YY, HH:mm');

/** "05 марта 2024 г. 09:07", in the head of a letter */
export const letterTime = formatter('DD MMMM YYYY [г.] HH:mm');

/** "вторник, 5 марта 2024 г., 9:07+03:00", for readers in other time zones */
export const timeWithOffset = formatter('dddd, D MMMM YYYY [г.], H:mmZ');

const timeOfToday = formatter('HH:mm');
const timeOfThisYear = formatter('DD MMM HH:mm');
const dayOfAnotherYear = formatter('DD MMM YYYY');

const dayOfThisYear = formatter('DD.MM');

/** Returns the time of an event in the program: "09:07" if it was today, else the day "05.03". */
export const eventTime = (moment: string, now = dayjs()): string =>
  (dayjs(moment).isSame(now, 'day') ? timeOfToday : dayOfThisYear)(moment);

/** Returns the date of a letter for a list: only the time if it is from today, and no year if it is from this year. */
export function letterDate(moment: string | null, now = dayjs()): string {
  const date = dayjs(moment ?? Number.NaN);
  if (date.isSame(now, 'day')) return timeOfToday(moment);
  return (date.isSame(now, 'year') ? timeOfThisYear : dayOfAnotherYear)(moment);
}
