import { createSelector } from '@reduxjs/toolkit';
import dayjs from 'dayjs';
import { textFinder } from '../../shared/text/foldText';
import { sortList } from '../../shared/lists';
import { timestampOf } from '../../shared/text/timestampOf';
import type { JournalEntry } from '../../types/journal';
import type { RootState } from '../state';
import { fullRoute } from '../user/routes';
import type { JournalSearchParams } from './journalSlice';

export const journalRoute = (index: string): string => fullRoute('/journal/:index', index);

const NONE: readonly JournalEntry[] = [];
function passesFilter({
  service,
  level,
  fromDate,
  toDate,
}: JournalSearchParams): (entry: JournalEntry) => boolean {
  // `toDate` may be any time on the last day, which is included as a whole.
  const [from, to] = [timestampOf(fromDate), timestampOf(dayjs(toDate).endOf('day').valueOf())];
  return (entry) =>
    service[entry.service ?? ''] === true &&
    entry.timestamp !== undefined &&
    entry.timestamp >= from &&
    entry.timestamp <= to &&
    (level === 'all' || entry.level === level);
}

/** Returns the entries that the journal tab with the key `index` shows, filtered and sorted, and their ids. */
export const filterJournalEntries = createSelector(
  [
    ({ logJournal }: RootState, index: string) => logJournal.journal[index]?.journalFile ?? NONE,
    ({ logJournal }: RootState, index: string) => logJournal.searchParams[index],
    ({ user }: RootState, index: string) => user.searchString[journalRoute(index)],
    ({ user }: RootState, index: string) => user.sortParams[journalRoute(index)],
  ],
  (entries, filter, searchString, sort) => {
    // If a filter is active, the search box contains its summary instead of a search text.
    const text = searchString && (filter?.isActiveFilter ? filter.includesText : searchString);
    // Filter by date and section first, so that few of a million entries need a text search.
    let notes = filter ? entries.filter(passesFilter(filter)) : entries;
    if (text) {
      const holds = textFinder(text);
      // Cache the result for each operation, because thousands of entries have the same one.
      const operations = new Map<string, boolean>();
      const isOfFound = ({ service, operation }: JournalEntry): boolean => {
        const key = `${service}\n${operation}`;
        const isFound = operations.get(key) ?? holds(service, operation);
        operations.set(key, isFound);
        return isFound;
      };
      notes = notes.filter((entry) => isOfFound(entry) || holds(entry.title));
    }
    if (sort) notes = sortList({ ...sort, sortBy: sort.sortBy as keyof JournalEntry, data: notes });
    return { notes, ids: notes.map(({ id }) => id) };
  },
);
