import type { JournalSettings } from '../../types/journal';
import { queryDatabase } from '../requests/database';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { userActions } from '../user/userSlice';
import { journalRoute } from './filterJournalEntries';
import { journalActions } from './journalSlice';

const SETTINGS_ROUTE = '/paramJournal';

/** Returns a list with the only stored row. */
const readJournalSettings = (): Promise<JournalSettings[]> =>
  queryDatabase<JournalSettings>('SELECT * FROM journal_params');

/** Stores the settings and applies them in all processes. Rejects with a list of errors. */
async function requestChangeLoggerParams(settings: JournalSettings): Promise<void> {
  const { errorMsg } = await requestMain('changeJournalSettings', settings);
  if (errorMsg) throw [errorMsg];
}

const loadSettings = (): AppThunk<Promise<void>> => async (dispatch) => {
  const [settings] = await readJournalSettings();
  if (settings) dispatch(journalActions.setJournalSettings(settings));
};

export const openJournalSettings = (): AppThunk<Promise<void>> =>
  withFailureNotice(journalRoute('0'), async (dispatch) => {
    await dispatch(loadSettings());
    dispatch(userActions.createNewTab({ route: SETTINGS_ROUTE, label: 'Параметры журнала событий' }));
  });

/** Saves the settings and then always reads them back, so that the form never shows values that were not stored. */
export const saveJournalSettings =
  (settings: JournalSettings): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const tell = (errors: unknown) => dispatch(notifyFailure(SETTINGS_ROUTE, errors));
    await requestChangeLoggerParams(settings).catch(tell);
    await dispatch(loadSettings()).catch(tell);
  };
