import dayjs from 'dayjs';
import type { JournalFilter } from './journalSlice';

export const asDay = (time: number): string => dayjs(time).format('DD.MM.YYYY');

/** The filter as the search box shows it. */
export function journalFilterSummary({ service, fromDate, toDate, includesText }: JournalFilter): string {
  const sections = Object.keys(service).filter((name) => service[name]);
  return [
    includesText && `${includesText} в `,
    ...sections.map((name) => `${name}, `),
    `c ${asDay(fromDate)} по ${asDay(toDate)}`,
  ].join('');
}
