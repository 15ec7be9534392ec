import type { PkiItem } from '../../types/pkiItem';
import { certificateRemoved } from '../certificateRemoved';
import { forgetAccountCertificate } from '../mail/forgetAccountCertificate';
import { dataOf } from '../requests/dataOf';
import { invokeBackend } from '../requests/invokeBackend';
import { requestMain } from '../requests/requestMain';
import { forgetSignCertificate } from '../signProfiles/forgetSignCertificate';
import type { AppThunk } from '../state';
import { tellFailure } from '../user/tellFailure';
import { forgetServiceCertificate } from '../webApi/allowedServices';

/** Sign profiles, web services and mail accounts use certificates of these stores. */
const USED = ['MY', 'AddressBook'];

/**
 * Removes a certificate from its store, on request with its private key: both or neither. Then everybody who uses it lets
 * go of it. Takes revocation lists, too. False when it is still there; failures are told in the tab of `route`.
 */
export const removeChosenCertificate =
  (route: string, certificate: PkiItem, isKeyToo = false): AppThunk<Promise<boolean>> =>
  async (dispatch) => {
    const isList = certificate.type === 'CRL';
    try {
      if (isList) await requestMain('removeCRL', certificate);
      else if (isKeyToo) dataOf(await invokeBackend('removeContainerByCeritificate', certificate));
      else dataOf(await invokeBackend('removeCertificate', certificate));
    } catch (error) {
      dispatch(tellFailure(route, error));
      return false;
    }
    dispatch(certificateRemoved(certificate));
    const isUsed = USED.includes(certificate.category ?? '');
    const outcomes = await Promise.allSettled([
      !isList && invokeBackend('clearDecryptedAttachesCache'),
      ...(isUsed
        ? [
            dispatch(forgetSignCertificate(certificate)),
            dispatch(forgetServiceCertificate(certificate)),
            forgetAccountCertificate(certificate),
          ]
        : []),
    ]);
    for (const outcome of outcomes) {
      if (outcome.status === 'rejected') dispatch(tellFailure(route, outcome.reason));
    }
    return true;
  };
