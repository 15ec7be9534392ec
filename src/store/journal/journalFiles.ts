import { chosenRows } from '../chosenRows';
import { composeWithFile } from '../mail/drafts/beginLetter';
import { requestMain } from '../requests/requestMain';
import type { AppThunk, RootState } from '../state';
import { withFailureNotice } from '../user/withFailureNotice';
import { userActions } from '../user/userSlice';
import { filterJournalEntries, journalRoute } from './filterJournalEntries';
import { journalActions } from './journalSlice';

function chosenEntries(state: RootState, index: string): readonly string[] | 'copyAll' {
  const { checkedEntriesIds, selectedNoteId, journal } = state.logJournal;
  const { notes } = filterJournalEntries(state, index);
  const ids = chosenRows(notes, checkedEntriesIds[index], selectedNoteId[index]).map(({ id }) => id);
  return ids.length > 1 && ids.length === journal[index]?.journalFile?.length ? 'copyAll' : ids;
}

/** Saves the chosen entries to a file. Returns its path, or undefined if the user cancels or saving fails. */
export const saveChosenJournalEntries = (
  index: string,
  createTmpFile: boolean,
): AppThunk<Promise<string | undefined>> =>
  withFailureNotice(journalRoute(index), async (dispatch, getState) => {
    const { data, errorMsgs } = await requestMain('saveJournalEntries', {
      entries: chosenEntries(getState(), index),
      originFilepath: getState().logJournal.journal[index]?.journalPath ?? '',
      // With `facts`, the export fails if the file has changed since it was loaded. Leave them out for the current journal, which
      // changes with each new entry.
      ...(index !== '0' && { facts: getState().logJournal.journal[index]?.journalFacts }),
      createTmpFile,
    });
    if (!errorMsgs?.length) return data || undefined;
    throw errorMsgs;
  });

/** Opens a new letter with the chosen entries attached as a file. */
export const mailJournalEntries =
  (index: string): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const path = await dispatch(saveChosenJournalEntries(index, true));
    if (path) await dispatch(composeWithFile(journalRoute(index), path));
  };

/** Lets the user choose an old journal file, and opens a tab that loads it. */
export const openJournalArchive = (): AppThunk<Promise<void>> =>
  withFailureNotice(journalRoute('0'), async (dispatch, getState) => {
    const file = await requestMain('chooseJournalArchive');
    if (!file) return;
    const index = String(getState().logJournal.journalTabIndex);
    dispatch(journalActions.setJournalTabIndex());
    dispatch(journalActions.saveJournal({ index, journalName: file.name, journalPath: file.path }));
    dispatch(userActions.createNewTab({ route: journalRoute(index), label: file.name }));
  });
