import { shortDate } from '../../shared/text/dates';
import type { JournalSearchParams } from './journalSlice';

/** Describes the filter in one line, for the search box. */
export function journalFilterSummary({
  service,
  fromDate,
  toDate,
  includesText,
}: JournalSearchParams): string {
  const sections = Object.keys(service).filter((name) => service[name]);
  return [
    includesText && `${includesText} в `,
    ...sections.map((name) => `${name}, `),
    `c ${shortDate(fromDate)} по ${shortDate(toDate)}`,
  ].join('');
}
