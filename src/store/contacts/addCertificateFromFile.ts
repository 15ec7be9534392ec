import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { tabKey } from '../user/routes';
import { withFailureNotice } from '../user/withFailureNotice';
import { contactsActions } from './contactsSlice';

/**
 * Adds a certificate from a file to the contact that is edited in the tab `route`. The certificate is not imported into a store.
 */
export const addCertificateFromFile = (route: string): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch) => {
    const certificate = await requestMain('requestCertificateFromFile', { addFromContacts: true });
    if (!certificate) return;
    dispatch(contactsActions.addContactCertificate({ index: tabKey(route), certificate }));
  });
