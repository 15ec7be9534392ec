import type { ErrorMsg } from '../../types/errors';
import type { JournalSettings } from '../../types/journal';
import { queryDatabase } from '../requests/database';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { userActions } from '../user/userSlice';
import { journalRoute } from './filterJournalEntries';
import { journalActions } from './journalSlice';

export const SETTINGS_ROUTE = '/paramJournal';

/** The one stored row; rejects with error records. */
const readJournalSettings = (): Promise<JournalSettings[]> =>
  queryDatabase<JournalSettings>('SELECT * FROM journal_params');

/** Stores the settings; the journal of the main process follows them at once. Rejects with the error record. */
async function requestChangeLoggerParams(settings: JournalSettings): Promise<void> {
  const { errorMsg } = await requestMain('changeJournalSettings', settings);
  if (errorMsg) throw [errorMsg];
}

const loadSettings = (): AppThunk<Promise<void>> => async (dispatch) => {
  const [settings] = await readJournalSettings();
  if (settings) dispatch(journalActions.setJournalSettings(settings));
};

const tell = (routeName: string, errors: unknown) =>
  userActions.saveErrorMsg({ routeName, errorMsgs: errors as ErrorMsg[] });

export const openJournalSettings = (): AppThunk<Promise<void>> => async (dispatch) => {
  try {
    await dispatch(loadSettings());
    dispatch(userActions.createNewTab({ route: SETTINGS_ROUTE, label: 'Параметры журнала событий' }));
  } catch (errors) {
    dispatch(tell(journalRoute('0'), errors));
  }
};

/** What holds now is read back in every case, so that the form never shows what was not stored. */
export const saveJournalSettings =
  (settings: JournalSettings): AppThunk<Promise<void>> =>
  async (dispatch) => {
    await requestChangeLoggerParams(settings).catch((errors: unknown) =>
      dispatch(tell(SETTINGS_ROUTE, errors)),
    );
    await dispatch(loadSettings()).catch((errors: unknown) => dispatch(tell(SETTINGS_ROUTE, errors)));
  };
