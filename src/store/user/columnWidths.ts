/*
 * Keeps column widths between sessions: a change reaches the store at once and the stored
 * parameter after a pause, and loading parses that JSON again.
 */
import { loadUserParam } from '../requests/userParams';
import type { AppThunk } from '../state';
import { saveUserParamDebounced } from './saveUserParamDebounced';
import type { ColumnWidths } from './userState';
import { userActions } from './userSlice';

const PARAM = 'columnWidths';

export const saveColumnWidths =
  (list: string, widths: ColumnWidths): AppThunk =>
  (dispatch, getState) => {
    dispatch(userActions.setColumnWidths({ list, widths }));
    // Reads the state after the dispatch above, so the new widths are included along with those of
    // the other lists.
    dispatch(saveUserParamDebounced('global', PARAM, getState().user.columnWidths));
  };

/** Returns the stored widths for each list. Errors are ignored, because the window must open anyway. */
export async function loadColumnWidths(): Promise<Record<string, ColumnWidths>> {
  try {
    const stored = JSON.parse((await loadUserParam(PARAM)) ?? '{}') as Record<string, ColumnWidths>;
    // Drops widths that are not positive numbers: `{ name: 120, size: 0 }` becomes `{ name: 120
    // }`.
    return Object.fromEntries(
      Object.entries(stored).map(([list, widths]) => [
        list,
        Object.fromEntries(Object.entries(widths).filter(([, width]) => Number(width) > 0)),
      ]),
    );
  } catch (error) {
    console.error(error);
    return {};
  }
}
