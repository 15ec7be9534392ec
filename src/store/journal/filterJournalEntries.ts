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
  // The last day may be given by any of its moments, and counts whole.
  const [from, to] = [timestampOf(fromDate), timestampOf(dayjs(toDate).endOf('day').valueOf())];
  return (entry) =>
    service[entry.service ?? ''] === true &&
    entry.timestamp !== undefined &&
    entry.timestamp >= from &&
    entry.timestamp <= to &&
    (level === 'all' || entry.level === level);
}

/** The entries that the journal tab with this key shows, in their order, and their ids. */
export const filterJournalEntries = createSelector(
  [
    ({ logJournal }: RootState, index: string) => logJournal.journal[index]?.journalFile ?? NONE,
    ({ logJournal }: RootState, index: string) => logJournal.searchParams[index],
    ({ user }: RootState, index: string) => user.searchString[journalRoute(index)],
    ({ user }: RootState, index: string) => user.sortParams[journalRoute(index)],
  ],
  (entries, filter, searchString, sort) => {
    // The search box of a filtered journal holds a summary of the filter.
    const text = searchString && (filter?.isActiveFilter ? filter.includesText : searchString);
    // Of a million entries few are of the days and sections that were chosen: only these have their texts read.
    let notes = filter ? entries.filter(passesFilter(filter)) : entries;
    if (text) {
      const holds = textFinder(text);
      // Thousands of entries are of the same operation.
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
