import { timestampOf } from '../../../shared/timestampOf';
import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import type { StoredPreview } from '../../../types/messagePreview';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { messagesActions } from '../messagesSlice';
import { selectIsGrouped } from './chosenLetters';

export const letterHasGone = (): readonly ErrorMsg[] => {
  const text = 'Его удалила или переместила другая программа';
  return [{ title: 'Письма здесь больше нет', text, service: 'Почта', timestamp: timestampOf() }];
};

/** They still show what has gone. */
export const readListsAgain = (): AppThunk => (dispatch) => {
  dispatch(messagesActions.markListsStale(undefined));
  dispatch(messagesActions.setNeedToRefreshFolders(true));
};

/**
 * A letter as the store has it now, with its whole conversation where letters are grouped. Fails when it has gone: another
 * program may have deleted it, and then the lists are read again.
 */
export const readLetters =
  ({ id, threadId }: MailMessage): AppThunk<Promise<readonly StoredPreview[]>> =>
  async (dispatch, getState) => {
    try {
      const letters =
        selectIsGrouped(getState()) && threadId
          ? await invokeBackend('getMessageThreadById', threadId)
          : [await invokeBackend('getMessageById', id)];
      if (letters.length > 0) return letters;
      throw letterHasGone();
    } catch (failure) {
      dispatch(readListsAgain());
      throw failure;
    }
  };
