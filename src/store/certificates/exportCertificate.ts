import type { CertificateExportParams } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';
import { sendFile } from '../mail/drafts/beginLetter';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { withFailureNotice } from '../user/withFailureNotice';

/** Where the user asks is answered by the main process; failures are told in the tab of `route`. */

export const exportCertificate = (route: string, params: CertificateExportParams) =>
  withFailureNotice(route, () => requestMain('exportCertificate', params));

/** Whether the private key may leave its container; not, as long as nobody can tell. */
export const isKeyExportable = (route: string, certificate: PkiItem) =>
  withFailureNotice(route, () => requestMain('getStatusExportablePrivateKey', certificate));

export const exportRevocationList = (route: string, list: PkiItem) =>
  withFailureNotice(route, () => requestMain('exportCRL', { CRL: list }));

/** The file that was made for the authority. */
export const exportRequest = (certificate: PkiItem) =>
  withFailureNotice('global', async () =>
    requestMain('exportRequest', await requestMain('getRequestPath', { certificate })),
  );

export const showRequestInFolder = (certificate: PkiItem) =>
  withFailureNotice('global', () => requestMain('getRequestPath', { certificate, showInFolder: true }));

/** To the authority that is to issue the certificate. */
export const sendRequestByMail =
  (route: string, certificate: PkiItem): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const path = await dispatch(
      withFailureNotice('global', () => requestMain('getRequestPath', { certificate })),
    );
    if (path) await dispatch(sendFile(route, path));
  };

/** Opens the system's own dialog. */
export const viewCertificate = (route: string, certificate: PkiItem) =>
  withFailureNotice(route, () => requestMain('viewCertificate', certificate));
