import type { MailAccountRecord } from '../../../types/mailAccount';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { userActions } from '../../user/userSlice';
import { fetchInbox } from '../folders/synchronise';
import { loadMailAccounts } from './loadMailAccounts';
import { setUpFolders } from './setUpFolders';

/** Stores a new account, closes the tab of its wizard and fetches the first letters. When it fails, the tab stays. */
export const addAccount =
  (route: string, connectionParams: MailAccountRecord): AppThunk<Promise<void>> =>
  async (dispatch) => {
    try {
      const id = await invokeBackend('saveMailConnectionProfile', { connectionParams, editMode: false });
      await dispatch(setUpFolders({ ...connectionParams, id }, false));
      await dispatch(loadMailAccounts());
      dispatch(userActions.closeTab(route));
      void dispatch(fetchInbox(id));
    } catch (error) {
      dispatch(notifyFailure(route, error));
      // The account may have been stored all the same, by a worker that has ended before its answer.
      await dispatch(loadMailAccounts());
    }
  };
