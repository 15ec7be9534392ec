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

/** The current journal, or an archive in a tab of its own. */
export function JournalScreen() {
  const dispatch = useAppDispatch();
  const index = useTabKey();
  const { ids } = useAppSelector((state) => filterJournalEntries(state, index));
  const selectedId = useAppSelector(({ logJournal }) => logJournal.selectedNoteId[index]);
  const isLoading = useAppSelector(({ logJournal }) => logJournal.isJournalLoading);
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);
  const [panelWidth, setPanelWidth] = useState<number>();

  useEffect(() => {
    dispatch(readJournalIfNeeded(index, true));
  }, [dispatch, index]);
  // Journals are read one after another: this one may have had to wait.
  useEffect(() => {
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
