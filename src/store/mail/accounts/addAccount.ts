import type { MailAccountRecord } from '../../../types/mailAccount';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { userActions } from '../../user/userSlice';
import { fetchInbox } from '../folders/synchronise';
import { loadMailAccounts } from './loadMailAccounts';
import { setUpFolders } from './setUpFolders';

/** Stores a new account, closes the tab of its wizard and fetches the first letters. On failure, the tab stays open. */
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
      // Show the new account if the worker stored it before it crashed.
      await dispatch(loadMailAccounts());
    }
  };
