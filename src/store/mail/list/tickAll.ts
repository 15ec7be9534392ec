import type { AppThunk } from '../../state';
import { withFailureNotice } from '../../user/withFailureNotice';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE, shownListKey } from '../messagesState';
import { fetchRemainingRows } from './fetchRemainingRows';
import { selectListQuery } from './listQuery';

/**
 * Ticks all letters of the list on the screen, even if their rows were never loaded. Letters that arrive later are not ticked.
 */
export const tickAll = (): AppThunk<Promise<void>> =>
  withFailureNotice(MAIL_ROUTE, async (dispatch, getState) => {
    const question = () => selectListQuery(getState(), shownListKey(getState().messages));
    const asked = question();
    const rows = await dispatch(fetchRemainingRows(asked));
    // The user may have opened another list.
    if (question() === asked) dispatch(messagesActions.checkRows({ rows }));
  });
