import { isSameCertificate } from '../../shared/certificates/certificateLists';
import type { KeyContainer } from '../../types/certificates';
import { unwrapResult } from '../requests/unwrapResult';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { notifySuccess } from '../user/notifySuccess';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { certificatesActions } from './certificatesSlice';
import { loadCertificatesWithStatuses } from './loadCertificatesWithStatuses';
import { removeChosenCertificates } from './removeChosenCertificates';

/** Loads the list of key containers. Here and in the functions below, errors are shown in the tab `route`. */
export const loadContainers =
  (route: string, { isAsked = false } = {}): AppThunk<Promise<void>> =>
  async (dispatch) => {
    dispatch(certificatesActions.setContainersLoading(true));
    try {
      const { data, errorMsgs } = await invokeBackend('getContainers', isAsked);
      if (data) dispatch(certificatesActions.saveContainers(data));
      dispatch(notifyFailure(route, errorMsgs));
    } catch (error) {
      dispatch(notifyFailure(route, error));
    } finally {
      dispatch(certificatesActions.setContainersLoading(false));
    }
  };

/** Adds the certificate of a key container to the user's own certificates. */
export const installFromContainer = (route: string, { name }: KeyContainer): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch) => {
    unwrapResult(await invokeBackend('installCertificateFromContainer', name));
    const title = 'Сертификат успешно установлен из контейнера в “Личные сертификаты”';
    dispatch(notifySuccess(route, { title, operation: 'Установка сертификата' }));
    await dispatch(loadCertificatesWithStatuses({ isUpdateNeeded: true }));
  });

/**
 * Permanently deletes a private key and, with `isCertificateToo`, its certificate. If the key cannot be deleted, the certificate
 * is kept, too.
 */
export const removeContainer = (
  route: string,
  { id, name, certificate }: KeyContainer,
  isCertificateToo: boolean,
): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch, getState) => {
    const installed =
      isCertificateToo &&
      certificate &&
      getState().certificate.userCertsList.find(
        (item) => item.category === 'MY' && isSameCertificate(item, certificate),
      );
    unwrapResult(await invokeBackend('removeContainer', { name, certificate }));
    dispatch(certificatesActions.deleteContainer(id));
    dispatch(certificatesActions.removeFromListOfSelectedContainers({ index: route, id: 'all' }));
    if (installed) await dispatch(removeChosenCertificates(route, [installed]));
  });
