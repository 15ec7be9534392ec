import type { MailAccountRecord } from '../../../types/mailAccount';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { withFailureNotice } from '../../user/withFailureNotice';
import { messagesActions } from '../messagesSlice';

/** Creates and removes the special folders of a stored account, as its `mailFolders` say. Failures become global notices. */
export const setUpFolders =
  (
    { id: accountId = 0, mailAccountConnectionParams: params }: MailAccountRecord,
    editMode: boolean,
  ): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const { mailFolders: defaultFolders = {}, capabilityCreateSpecialUse = false } = params;
    const request = { accountId, defaultFolders, capabilityCreateSpecialUse, editMode };
    await dispatch(withFailureNotice('global', () => invokeBackend('initDeafaultMailFolders', request)));
    dispatch(messagesActions.setNeedToRefreshFolders(true));
  };
