import type { MailAccountRecord } from '../../../types/mailAccount';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { userActions } from '../../user/userSlice';
import { chooseMailAccount, loadMailAccounts } from './loadMailAccounts';
import { mailAccountsActions } from './mailAccountsSlice';

/** Whether an account has letters that are kept on this device alone. They may have when nobody can tell. */
export const hasSavedLetters =
  (route: string, accountId: number): AppThunk<Promise<boolean>> =>
  async (dispatch) => {
    try {
      return await invokeBackend('containsArchivedMessages', accountId);
    } catch (error) {
      dispatch(notifyFailure(route, error));
      return true;
    }
  };

/**
 * Removes an account from this device with its letters; on request, those that are kept here alone stay. The first of the
 * other accounts is shown then.
 */
export const removeAccount =
  (
    route: string,
    { id: accountId = 0 }: MailAccountRecord,
    preserveLocal: boolean,
  ): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    try {
      await invokeBackend('deleteMailAccount', { accountId, preserveLocal });
    } catch (error) {
      dispatch(notifyFailure(route, error));
      return;
    }
    const others = getState().mailAccounts.mailAccounts.filter(({ id }) => id !== accountId);
    dispatch(mailAccountsActions.saveMailAccount(others));
    dispatch(userActions.closeTab(`/editMailAccount/:${accountId}`));
    await dispatch(chooseMailAccount(0));
    await dispatch(loadMailAccounts());
  };
