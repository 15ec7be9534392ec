import { FolderSubtype } from '../../../constants/mailFlags';
import { fillAccountFromProfile } from '../../../shared/mail/mailAccounts';
import type { MailAccountRecord } from '../../../types/mailAccount';
import { invokeBackend } from '../../requests/invokeBackend';
import { loadUserParam, saveUserParam } from '../../requests/userParams';
import type { AppThunk } from '../../state';
import { withFailureNotice } from '../../user/withFailureNotice';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE } from '../messagesState';
import { mailAccountsActions } from './mailAccountsSlice';

/** Name of the user parameter that stores the id of the chosen account. */
const PARAM = 'mail';

/** Shows another account on the mail screen, and stores the choice for the next start. */
export const chooseMailAccount =
  (id: number): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    if (getState().mailAccounts.choosedMailAccountId !== id) {
      dispatch(mailAccountsActions.saveChoosedMailAccountId(id));
      dispatch(messagesActions.forgetLists());
      dispatch(showEverything());
      dispatch(messagesActions.setNeedToRefreshFolders(true));
    }
    await dispatch(withFailureNotice(MAIL_ROUTE, () => saveUserParam(PARAM, id ? String(id) : 'undefined')));
  };

/** Selects the list of all mail or, if there is no account, of the letters saved on this device. */
const showEverything = (): AppThunk => (dispatch, getState) => {
  const hasAccounts = getState().mailAccounts.mailAccounts.length > 0;
  const subtype = hasAccounts ? FolderSubtype.allMail : FolderSubtype.localMail;
  dispatch(messagesActions.chooseFolder({ id: 0, subtype }));
};

export const readMailAccounts = async (): Promise<MailAccountRecord[]> =>
  fillAccountFromProfile(await invokeBackend('getMailConnectionProfiles'));

/** Reads all accounts. If the chosen one no longer exists, chooses the first. */
export const loadMailAccounts = (): AppThunk<Promise<void>> =>
  withFailureNotice(MAIL_ROUTE, async (dispatch, getState) => {
    const accounts = await readMailAccounts();
    const chosen = getState().mailAccounts.choosedMailAccountId || Number(await loadUserParam(PARAM)) || 0;
    const isThere = accounts.some(({ id }) => id === chosen);
    dispatch(mailAccountsActions.saveMailAccount(accounts));
    if (accounts.length === 0) dispatch(showEverything());
    await dispatch(chooseMailAccount(isThere ? chosen : (accounts[0]?.id ?? 0)));
  });
