/*
 * Replays lists of actions through the journal reducer, starting from undefined so that the
 * initial state applies. The first test reads the ticks straight from the resulting state. The
 * second passes that state to `filterJournalEntries`, so it covers the reducer and the selector
 * together.
 */
import { expect, it } from 'vitest';
import { SECTION } from '../../constants/sections';
import { applySearch, clearSearch } from '../searchActions';
import type { RootState } from '../state';
import { filterJournalEntries } from './filterJournalEntries';
import { journalActions, journalSlice } from './journalSlice';

it('ticks stay while the journal grows, and go when it has gone on in another file', () => {
  const read = (journalPath: string) =>
    journalActions.saveJournal({ index: '0', journalFile: [], journalPath });
  // The path comes first, since going from no path to "a.log" also clears the ticks.
  const ticked = [read('a.log'), journalActions.addToListOfCheckedEntries({ index: '0', id: ['3'] })];
  const ticksAfter = (path: string) =>
    [...ticked, read(path)].reduce(journalSlice.reducer, undefined)!.checkedEntriesIds['0'];
  expect(ticksAfter('a.log')).toEqual(['3']);
  expect(ticksAfter('b.log')).toBeUndefined();
});

it('a filter ends with its last day, and goes with the search of its own journal only', () => {
  // Entry 0 is one second too early and entry 3 is on the next day. Entry 2 is later than `toDate`
  // but on the same day, so it must be shown.
  const times = ['2026-12-30 23:59:59', '2026-12-31 15:00:00', '2026-12-31 23:59:59', '2027-01-01 09:00:00'];
  const journalFile = times.map((timestamp, place) => ({
    id: `${place}`,
    timestamp,
    level: 'INFO',
    service: SECTION.mail,
  }));
  const params = {
    service: { Почта: true },
    level: 'all' as const,
    fromDate: new Date(2026, 11, 31).getTime(),
    // The moment of the newest entry, when no day was chosen.
    toDate: new Date(2026, 11, 31, 15).getTime(),
    includesText: '',
    isActiveFilter: true,
  };
  const filtered = [
    journalActions.saveJournal({ index: '0', journalFile }),
    journalActions.setSearchSettings({ index: '0', params }),
  ];
  const shownAfter = (...actions: Parameters<typeof journalSlice.reducer>[1][]) => {
    const logJournal = [...filtered, ...actions].reduce(journalSlice.reducer, undefined);
    // With no search text or sort order, the ids keep the order of the file.
    const state = { logJournal, user: { searchString: {}, sortParams: {} } } as unknown as RootState;
    return filterJournalEntries(state, '0').ids;
  };
  expect(shownAfter()).toEqual(['1', '2']);
  expect(shownAfter(applySearch({ route: '/contacts', text: '' }))).toEqual(['1', '2']);
  // Once the parameters of tab "0" are deleted, the selector filters nothing and returns all four
  // entries.
  for (const letGo of [applySearch, clearSearch])
    expect(shownAfter(letGo({ route: '/journal/:0', text: '' }))).toHaveLength(4);
});
