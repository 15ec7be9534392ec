import type { MailAccountRecord } from '../../../types/mailAccount';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { userActions } from '../../user/userSlice';
import { chooseMailAccount, loadMailAccounts } from './loadMailAccounts';
import { mailAccountsActions } from './mailAccountsSlice';

/** Whether an account has letters that exist on this device alone. True if the check fails. */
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
 * Removes an account and its letters from this device, then shows the first remaining account. With `preserveLocal`, letters
 * that exist here alone are kept.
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
