import type { MailAccountRecord } from '../../../types/mailAccount';
import type { AppThunk } from '../../state';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { messagesActions } from '../messagesSlice';
import { habitsOf } from './openNewLetter';

/**
 * Another account sends a letter that is being written: its habits and its signature take the place of the last one's. What was
 * to be encrypted stays so.
 */
export const changeSender =
  (index: string, account: MailAccountRecord): AppThunk =>
  (dispatch, getState) => {
    const { messageDrafts, choosedSign } = getState().messages;
    const chosen = choosedSign[index];
    const before = selectAccount(getState(), messageDrafts[index]?.message.profileId ?? 0);
    const habits = habitsOf(account);
    const encrypt = habits.encrypt || Boolean(getState().messages.messageDrafts[index]?.encrypt);
    dispatch(messagesActions.changeProfileId({ index, profileId: account.id ?? 0, ...habits, encrypt }));
    const isOfLast = before?.mailAccountSignParams?.some(({ signTextHtml }) => signTextHtml === chosen?.html);
    // What was written for this letter alone stays where there is nothing to take its place.
    if (isOfLast || account.mailAccountSignParams?.length)
      dispatch(messagesActions.changeChoosedSign({ index }));
  };
