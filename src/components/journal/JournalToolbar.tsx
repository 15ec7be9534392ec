/*
 * Builds the buttons above a journal: save, send, print, the settings and archive commands, the
 * tick-all control and the panel switch. Its state comes from the store under the tab key, except
 * for the printing flag, which is local. Commands for saving, sending and printing are disabled
 * when the filter leaves no entries. Settings, opening an archive and showing the folder are
 * offered only for the current journal, whose key is "0".
 */
import { Archive, FolderSearch, PanelRight, Printer, Save, Send, Settings2 } from 'lucide-react';
import { useState } from 'react';
import { withMail } from '../../shared/withMail';
import { chosenRows } from '../../store/chosenRows';
import { filterJournalEntries, journalRoute } from '../../store/journal/filterJournalEntries';
import {
  mailJournalEntries,
  openJournalArchive,
  saveChosenJournalEntries,
} from '../../store/journal/journalFiles';
import { openJournalSettings } from '../../store/journal/journalSettings';
import { journalActions } from '../../store/journal/journalSlice';
import { viewFileInFolder } from '../../store/requests/viewFileInFolder';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import { AppIconButton } from '../common/actions/AppIconButton';
import { LoadingOverlay } from '../common/dialogs/LoadingOverlay';
import { Toolbar } from '../common/actions/Toolbar';
import { printReport } from '../printing/printReport';
import { useTabKey } from '../shell/tabPlace';

/**
 * One shared array, so that a journal without ticks gets the same reference on each render instead
 * of a new empty array.
 */
const NONE: readonly string[] = [];

export function JournalToolbar() {
  const dispatch = useAppDispatch();
  const index = useTabKey();
  const { ids, notes } = useAppSelector((state) => filterJournalEntries(state, index));
  const ticked = useAppSelector(({ logJournal }) => logJournal.checkedEntriesIds[index]) ?? NONE;
  const selectedId = useAppSelector(({ logJournal }) => logJournal.selectedNoteId[index]);
  const journalPath = useAppSelector(({ logJournal }) => logJournal.journal[index]?.journalPath);
  const isLoading = useAppSelector(({ logJournal }) => logJournal.isJournalLoading);
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);
  const isCurrent = index === '0';
  const [isPrinting, setIsPrinting] = useState(false);

  // The flag brackets the awaited report, so the overlay is visible while printReport is at work.
  async function printChosen(): Promise<void> {
    setIsPrinting(true);
    // Ticks, selection and rows are those of the render in which the user clicked. Changes made
    // while the report is being printed do not affect it.
    const sortedEntries = chosenRows(notes, ticked, selectedId);
    await dispatch(printReport(journalRoute(index), { sortedEntries }));
    setIsPrinting(false);
  }

  const save = {
    text: 'Сохранить',
    icon: <Save size={18} />,
    disabled: ids.length === 0,
    action: () => dispatch(saveChosenJournalEntries(index, false)),
  };
  const send = {
    text: 'Отправить',
    icon: <Send size={18} />,
    disabled: ids.length === 0,
    // Here void discards the result, so the action returns nothing to its caller.
    action: () => void dispatch(mailJournalEntries(index)),
  };
  const print = {
    text: 'Распечатать',
    icon: <Printer size={18} />,
    disabled: ids.length === 0,
    action: () => void printChosen(),
  };
  const settings = {
    text: 'Параметры журнала',
    icon: <Settings2 size={18} />,
    action: () => dispatch(openJournalSettings()),
  };
  const openArchive = {
    text: 'Загрузить архив',
    icon: <Archive size={18} />,
    disabled: isLoading,
    // Disabled during loading, because the store has a single loading flag for all journals.
    action: () => dispatch(openJournalArchive()),
  };
  const reveal = {
    text: 'Показать в папке',
    icon: <FolderSearch size={18} />,
    disabled: !journalPath,
    // The assertion holds because the button is disabled while the path is missing or empty.
    action: () => dispatch(viewFileInFolder(journalPath!)),
  };
  return (
    <Toolbar
      ticks={{
        count: ticked.length,
        of: ids.length,
        // Ticking passes the ids that the filter has left, so hidden entries are not added.
        // Unticking passes "all" instead of a list of ids.
        onChange: (isTicked) =>
          dispatch(
            isTicked
              ? journalActions.addToListOfCheckedEntries({ index, id: ids })
              : journalActions.removeFromListOfCheckedEntries({ index, id: 'all' }),
          ),
      }}
      actions={[save, ...withMail(send), print, ...(isCurrent ? [settings] : [])]}
      more={isCurrent ? [openArchive, reveal] : []}
    >
      {isPrinting && <LoadingOverlay message="Отправка на печать..." />}
      <AppIconButton
        title="Просмотр"
        icon={<PanelRight />}
        disabled={ids.length === 0}
        isOn={isPanelShown}
        clickAction={() => dispatch(userActions.setShowRightPanel(!isPanelShown))}
      />
    </Toolbar>
  );
}
