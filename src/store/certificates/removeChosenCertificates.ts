import type { PkiItem } from '../../types/pkiItem';
import { certificateRemoved } from '../certificateRemoved';
import { forgetAccountCertificates } from '../mail/forgetAccountCertificates';
import { unwrapResult } from '../requests/unwrapResult';
import { invokeBackend } from '../requests/invokeBackend';
import { requestMain } from '../requests/requestMain';
import { forgetSignCertificates } from '../signProfiles/forgetSignCertificates';
import type { AppThunk } from '../state';
import { notifyFailure } from '../user/notifyFailure';
import { forgetServiceCertificates } from '../webApi/allowedServices';

/** Only certificates of these stores can be in use in sign profiles, web services and mail accounts. */
const USED = ['MY', 'AddressBook'];

/**
 * Removes certificates and CRLs from their stores, and from profiles, web services and mail accounts that sign with them. With
 * `isKeyToo`, the private key is deleted as well; if that fails, the certificate stays. Errors are shown in the tab `route`.
 */
export const removeChosenCertificates =
  (route: string, certificates: readonly PkiItem[], isKeyToo = false): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const removed: PkiItem[] = [];
    // Remove all at once, and do everything else at the end. With pauses in between, the window would reload all certificates
    // after each removal.
    await Promise.all(
      certificates.map(async (certificate) => {
        try {
          await removeFromStore(certificate, isKeyToo);
          dispatch(certificateRemoved(certificate));
          removed.push(certificate);
        } catch (error) {
          dispatch(notifyFailure(route, error));
        }
      }),
    );
    const used = removed.filter(({ category }) => USED.includes(category ?? ''));
    const attempts = [
      ...(removed.some(({ type }) => type !== 'CRL')
        ? [async () => void (await invokeBackend('clearDecryptedAttachesCache'))]
        : []),
      ...(used.length > 0
        ? [
            () => dispatch(forgetSignCertificates(used)),
            () => dispatch(forgetServiceCertificates(used)),
            () => forgetAccountCertificates(used),
          ]
        : []),
    ];
    for (const attempt of attempts) {
      try {
        await attempt();
      } catch (error) {
        dispatch(notifyFailure(route, error));
      }
    }
  };

async function removeFromStore(certificate: PkiItem, isKeyToo: boolean): Promise<void> {
  if (certificate.type === 'CRL') await requestMain('removeCRL', certificate);
  else if (isKeyToo) unwrapResult(await invokeBackend('removeContainerByCeritificate', certificate));
  else unwrapResult(await invokeBackend('removeCertificate', certificate));
}
