import type { MailAccountRecord } from '../../../types/mailAccount';
import type { AppThunk } from '../../state';
import { selectAccount } from '../accounts/mailAccountsSlice';
import { messagesActions } from '../messagesSlice';
import { defaultOptionsOf } from './openNewLetter';

/**
 * Changes the account that sends a letter being written, and with it the mail signature. The default options of the new account
 * (signing, encryption, receipts) are only switched on, never off, so that options which the user has chosen stay.
 */
export const changeSender =
  (index: string, account: MailAccountRecord): AppThunk =>
  (dispatch, getState) => {
    const { messageDrafts, choosedSign } = getState().messages;
    const draft = messageDrafts[index];
    if (!draft) return;
    const { message } = draft;
    const chosen = choosedSign[index];
    const before = selectAccount(getState(), message.profileId);
    const { sign, encrypt, enableDeliveryReport, enableReadReport } = defaultOptionsOf(account);
    dispatch(
      messagesActions.changeProfileId({
        index,
        profileId: account.id ?? 0,
        sign: sign || draft.sign,
        encrypt: encrypt || draft.encrypt,
        enableDeliveryReport: enableDeliveryReport || message.enableDeliveryReport,
        enableReadReport: enableReadReport || message.enableReadReport,
      }),
    );
    const isOfLast = before?.mailAccountSignParams?.some(({ signTextHtml }) => signTextHtml === chosen?.html);
    // Switch to the default mail signature of the new account. If it has none, a signature written for this letter alone stays.
    if (isOfLast || account.mailAccountSignParams?.length)
      dispatch(messagesActions.changeChoosedSign({ index }));
  };
