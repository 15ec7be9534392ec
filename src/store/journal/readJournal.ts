import { journalEntries } from '../../shared/text/journalEntries';
import type { JournalPartRequest } from '../../types/journal';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { notifyFailure } from '../user/notifyFailure';
import { userActions } from '../user/userSlice';
import { journalRoute } from './filterJournalEntries';
import { journalActions } from './journalSlice';

/**
 * Loads the journal of a tab, newest entries first. Resolves when all entries are loaded. If some cannot be read, the tab shows
 * an error and the other entries.
 */
export const readJournal =
  (index: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const route = journalRoute(index);
    const tab = getState().logJournal.journal[index];
    const isOpen = (): boolean => getState().user.userTabs.some((open) => open.route === route);
    const tell = (errors: unknown): void => {
      if (isOpen()) dispatch(notifyFailure(route, errors));
    };

    dispatch(journalActions.changeJournalLoadState(true));
    dispatch(
      userActions.changeSortParams({ index: route, data: { sortBy: 'timestamp', sortDirection: 'DESC' } }),
    );
    try {
      const filepath = index === '0' ? undefined : tab?.journalPath;
      const { data, errorMsg } = await requestMain('readJournal', { filepath });
      if (errorMsg) tell([errorMsg]);
      if (!data) {
        if (isOpen()) dispatch(journalActions.saveJournal({ index, journalFile: [] }));
        return;
      }
      // Update the table only when the number of entries has doubled, because sorting it again for each part would take too long.
      let shown = tab?.journalFile?.length ?? 0;
      let isFirst = true;
      const readPart = (place: JournalPartRequest) => requestMain('readJournalPart', place);
      for await (const { entries, isWhole } of journalEntries(data, readPart)) {
        if (!isOpen()) return;
        if (!isWhole && entries.length < 2 * shown) continue;
        if (isFirst) dispatch(journalActions.changeSelectedNoteId({ index, id: '' }));
        const { filepath: journalPath, facts: journalFacts } = data;
        dispatch(journalActions.saveJournal({ index, journalFile: entries, journalPath, journalFacts }));
        shown = entries.length;
        isFirst = false;
      }
    } catch (errors) {
      tell(errors);
    } finally {
      if (index === '0') dispatch(userActions.resetHasNewError());
      dispatch(journalActions.changeJournalLoadState(false));
    }
  };

/**
 * Called for the journal tab on the screen. Loads the journal if it was never loaded, or if the tab has just come into view and
 * there may be new entries.
 */
export const readJournalIfNeeded =
  (index: string, hasComeIntoView: boolean): AppThunk =>
  (dispatch, getState) => {
    const { logJournal, user } = getState();
    const entries = logJournal.journal[index]?.journalFile;
    const isNeeded = !entries || (hasComeIntoView && (entries.length === 0 || user.hasNewError));
    if (isNeeded && !logJournal.isJournalLoading) void dispatch(readJournal(index));
  };
