import { loadUserParam, saveUserParam } from '../requests/userParams';
import type { AppThunk } from '../state';
import { telling } from '../user/telling';
import { type ContactColumn, readColumns } from './columns';
import { CONTACTS_ROUTE } from './contactLists';
import { contactsActions } from './contactsSlice';

const COLUMNS = 'contactsColumnsSettings';
const PANEL_WIDTH = 'contactsWidthRightPanel';

/** An edge that is being moved changes many times a second. */
const REST_MS = 200;
const waiting: Record<string, ReturnType<typeof setTimeout>> = {};

const keep =
  (name: string, value: unknown): AppThunk =>
  (dispatch) => {
    clearTimeout(waiting[name]);
    waiting[name] = setTimeout(() => {
      void dispatch(telling(CONTACTS_ROUTE, () => saveUserParam(name, JSON.stringify(value))));
    }, REST_MS);
  };

/** Which columns the table shows, in which order and how wide, also after a restart. */
export const saveColumns =
  (columns: readonly ContactColumn[]): AppThunk =>
  (dispatch) => {
    dispatch(contactsActions.setColumnSettings(columns));
    dispatch(keep(COLUMNS, columns));
  };

export const savePanelWidth =
  (width: number): AppThunk =>
  (dispatch) => {
    dispatch(contactsActions.setWidthRightPanel(width));
    dispatch(keep(PANEL_WIDTH, width));
  };

export const loadTableLayout = (): AppThunk<Promise<void>> =>
  telling(CONTACTS_ROUTE, async (dispatch, getState) => {
    const [columns, width] = await Promise.all([loadUserParam(COLUMNS), loadUserParam(PANEL_WIDTH)]);
    dispatch(saveColumns(readColumns(columns) ?? getState().contacts.columnsSettings));
    if (Number(width) > 0) dispatch(contactsActions.setWidthRightPanel(Number(width)));
  });
