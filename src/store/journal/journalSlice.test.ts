import { expect, it } from 'vitest';
import { journalActions, journalSlice } from './journalSlice';

it('ticks stay while the journal grows, and go when it has gone on in another file', () => {
  const read = (journalPath: string) =>
    journalActions.saveJournal({ index: '0', journalFile: [], journalPath });
  const ticked = [read('a.log'), journalActions.addToListOfCheckedEntries({ index: '0', id: ['3'] })];
  const ticksAfter = (path: string) =>
    [...ticked, read(path)].reduce(journalSlice.reducer, undefined)!.checkedEntriesIds['0'];
  expect(ticksAfter('a.log')).toEqual(['3']);
  expect(ticksAfter('b.log')).toBeUndefined();
});
