import type { AppThunk } from '../../state';
import { withFailureNotice } from '../../user/withFailureNotice';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE, shownListKey } from '../messagesState';
import { askStaying } from './askStaying';
import { selectListQuery } from './listQuery';

/** Ticks the whole list on the screen, also what was never in view. Letters that come later are not meant. */
export const tickAll = (): AppThunk<Promise<void>> =>
  withFailureNotice(MAIL_ROUTE, async (dispatch, getState) => {
    const question = () => selectListQuery(getState(), shownListKey(getState().messages));
    const asked = question();
    const rows = await dispatch(askStaying(asked));
    // Another list may be on the screen by now.
    if (question() === asked) dispatch(messagesActions.checkRows({ rows }));
  });
