import type { CertificateExportParams } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';
import { composeWithFile } from '../mail/drafts/beginLetter';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { withFailureNotice } from '../user/withFailureNotice';

/**
 * The main process shows the file dialogs, if a function needs one. Errors are shown in the tab `route`, except those about files
 * of certificate requests, which are shown for the whole program ("global").
 */

export const exportCertificate = (route: string, params: CertificateExportParams) =>
  withFailureNotice(route, () => requestMain('exportCertificate', params));

/** Whether the private key can be exported; undefined if that cannot be found out. */
export const isKeyExportable = (route: string, certificate: PkiItem) =>
  withFailureNotice(route, () => requestMain('getStatusExportablePrivateKey', certificate));

export const exportRevocationList = (route: string, list: PkiItem) =>
  withFailureNotice(route, () => requestMain('exportCRL', { CRL: list }));

/** Saves a copy of the request file that was made for the CA. */
export const exportRequest = (certificate: PkiItem) =>
  withFailureNotice('global', async () =>
    requestMain('exportRequest', await requestMain('getRequestPath', { certificate })),
  );

export const showRequestInFolder = (certificate: PkiItem) =>
  withFailureNotice('global', () => requestMain('getRequestPath', { certificate, showInFolder: true }));

/** Begins a letter with the request file attached. The user adds the address of the CA. */
export const sendRequestByMail =
  (route: string, certificate: PkiItem): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const path = await dispatch(
      withFailureNotice('global', () => requestMain('getRequestPath', { certificate })),
    );
    if (path) await dispatch(composeWithFile(route, path));
  };

/** Opens the certificate dialog of the operating system. */
export const viewCertificate = (route: string, certificate: PkiItem) =>
  withFailureNotice(route, () => requestMain('viewCertificate', certificate));
