import type { MailAccountRecord } from '../../../types/mailAccount';
import type { AppThunk } from '../../state';
import { messagesActions } from '../messagesSlice';
import { habitsOf } from './openNewLetter';

/**
 * Another account sends a letter that is being written: its habits and its signature take the place of the last one's. What was
 * to be encrypted stays so.
 */
export const changeSender =
  (index: string, account: MailAccountRecord): AppThunk =>
  (dispatch, getState) => {
    const habits = habitsOf(account);
    const encrypt = habits.encrypt || Boolean(getState().messages.messageDrafts[index]?.encrypt);
    dispatch(messagesActions.changeProfileId({ index, profileId: account.id ?? 0, ...habits, encrypt }));
    // Without a default one it keeps what was chosen for it.
    if (account.mailAccountSignParams?.some((signature) => signature.default))
      dispatch(messagesActions.changeChoosedSign({ index }));
  };
