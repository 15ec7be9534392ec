/*
 * Lays out one journal tab: the toolbar on top, then the table and, if the user's settings show
 * it, the entry panel beside it. The tab key decides which journal is read, filtered and selected
 * from. Two effects request the reading, one on a change of tab and one that also follows the
 * loading flag.
 */
import { useEffect, useState } from 'react';
import { filterJournalEntries } from '../../store/journal/filterJournalEntries';
import { journalActions } from '../../store/journal/journalSlice';
import { readJournalIfNeeded } from '../../store/journal/readJournal';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { SideBySide } from '../common/layout';
import { useSelectedRow } from '../common/table/useSelectedRow';
import { useTabKey } from '../shell/tabPlace';
import { JournalEntryPanel } from './JournalEntryPanel';
import { JournalTable } from './JournalTable';
import { JournalToolbar } from './JournalToolbar';

/** Shows the current journal (key "0") or an archived one. */
export function JournalScreen() {
  const dispatch = useAppDispatch();
  const index = useTabKey();
  const { ids } = useAppSelector((state) => filterJournalEntries(state, index));
  // The selection is stored under the tab key, so each journal keeps its own.
  const selectedId = useAppSelector(({ logJournal }) => logJournal.selectedNoteId[index]);
  const isLoading = useAppSelector(({ logJournal }) => logJournal.isJournalLoading);
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);
  const [panelWidth, setPanelWidth] = useState<number>();

  useEffect(() => {
    dispatch(readJournalIfNeeded(index, true));
  }, [dispatch, index]);
  // Only one journal is read at a time: if another one was loading, try again when it is done.
  useEffect(() => {
    // The flag is a dependency, so its change from true to false runs this effect again.
    if (!isLoading) dispatch(readJournalIfNeeded(index, false));
  }, [dispatch, index, isLoading]);

  useSelectedRow(ids, selectedId, (id) => dispatch(journalActions.changeSelectedNoteId({ index, id })));

  return (
    <>
      <JournalToolbar />
      <SideBySide>
        <JournalTable />
        {isPanelShown && <JournalEntryPanel width={panelWidth} onWidth={setPanelWidth} />}
      </SideBySide>
    </>
  );
}
