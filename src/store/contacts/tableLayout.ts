/*
 * Keeps the column settings and right panel width of the contacts view in the store and in the
 * user's saved parameters. Saving updates the store at once and leaves the write to a debounced
 * call, while loading reads both parameters together, so if either read fails neither is applied.
 */
import { loadUserParam } from '../requests/userParams';
import type { AppThunk } from '../state';
import { saveUserParamDebounced } from '../user/saveUserParamDebounced';
import { withFailureNotice } from '../user/withFailureNotice';
import { type ContactColumn, readColumns } from './columns';
import { CONTACTS_ROUTE } from './contactLists';
import { contactsActions } from './contactsSlice';

const COLUMNS = 'contactsColumnsSettings';
const PANEL_WIDTH = 'contactsWidthRightPanel';

/** Shows and stores the columns of the contacts table, with their order and widths. */
export const saveColumns =
  (columns: readonly ContactColumn[]): AppThunk =>
  (dispatch) => {
    dispatch(contactsActions.setColumnSettings(columns));
    dispatch(saveUserParamDebounced(CONTACTS_ROUTE, COLUMNS, columns));
  };

export const savePanelWidth =
  (width: number): AppThunk =>
  (dispatch) => {
    dispatch(contactsActions.setWidthRightPanel(width));
    dispatch(saveUserParamDebounced(CONTACTS_ROUTE, PANEL_WIDTH, width));
  };

export const loadTableLayout = (): AppThunk<Promise<void>> =>
  withFailureNotice(CONTACTS_ROUTE, async (dispatch, getState) => {
    const [columns, width] = await Promise.all([loadUserParam(COLUMNS), loadUserParam(PANEL_WIDTH)]);
    // If `readColumns` yields null or undefined, the current columns stay. Either way the result
    // goes through `saveColumns`, so it is also queued for storage.
    dispatch(saveColumns(readColumns(columns) ?? getState().contacts.columnsSettings));
    // A missing, zero or non-numeric width fails this test and leaves the current one.
    if (Number(width) > 0) dispatch(contactsActions.setWidthRightPanel(Number(width)));
  });
