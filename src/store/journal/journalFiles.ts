import { chosenRows } from '../chosenRows';
import { sendFile } from '../mail/drafts/beginLetter';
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

/** Gives the path of the new file, or nothing when the user has chosen none or saving has failed. */
export const saveChosenJournalEntries = (
  index: string,
  createTmpFile: boolean,
): AppThunk<Promise<string | undefined>> =>
  withFailureNotice(journalRoute(index), async (dispatch, getState) => {
    const { data, errorMsgs } = await requestMain('saveJournalEntries', {
      entries: chosenEntries(getState(), index),
      originFilepath: getState().logJournal.journal[index]?.journalPath ?? '',
      // The current journal grows, and the program alone writes it.
      ...(index !== '0' && { facts: getState().logJournal.journal[index]?.journalFacts }),
      createTmpFile,
    });
    if (!errorMsgs?.length) return data || undefined;
    throw errorMsgs;
  });

/** The same entries go along with a new letter. */
export const mailJournalEntries =
  (index: string): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const path = await dispatch(saveChosenJournalEntries(index, true));
    if (path) await dispatch(sendFile(journalRoute(index), path));
  };

/** Opens a journal file that the user chooses in a tab of its own, which then reads it. */
export const openJournalArchive = (): AppThunk<Promise<void>> =>
  withFailureNotice(journalRoute('0'), async (dispatch, getState) => {
    const file = await requestMain('chooseJournalArchive');
    if (!file) return;
    const index = String(getState().logJournal.journalTabIndex);
    dispatch(journalActions.setJournalTabIndex());
    dispatch(journalActions.saveJournal({ index, journalName: file.name, journalPath: file.path }));
    dispatch(userActions.createNewTab({ route: journalRoute(index), label: file.name }));
  });
