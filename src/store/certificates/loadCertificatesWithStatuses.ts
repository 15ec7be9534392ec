import { ONE_HOUR, ONE_MINUTE, VERDICT_MAX_AGE } from '../../constants/time';
import { isPast } from '../../shared/text/isPast';
import { isRecent } from '../../shared/isRecent';
import type { PkiItem } from '../../types/pkiItem';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { notifyFailure } from '../user/notifyFailure';
import { certificatesActions } from './certificatesSlice';
import { checkCertificates } from './checkCertificates';
import { isInSection } from './lists';

const ROUTE = '/settings';

let latestLoad = 0;
let latestStart = 0;
let latestCheck = 0;

/**
 * Lists all certificates, then checks them and shows each status as soon as it is known, starting with the open section. A later
 * load stops these checks.
 */
export const loadCertificatesWithStatuses =
  ({ isUpdateNeeded = false } = {}): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const load = ++latestLoad;
    latestStart = Date.now();
    const isLatest = () => load === latestLoad;
    dispatch(certificatesActions.setCertificatesLoading(true));
    if (isUpdateNeeded) dispatch(certificatesActions.changeIsCertLoading(true));
    try {
      const { data, errorMsgs } = await invokeBackend('getCerts', isUpdateNeeded);
      if (!isLatest()) return;
      if (data) dispatch(certificatesActions.saveUserCerts(data));
      dispatch(notifyFailure(ROUTE, errorMsgs));
    } catch (error) {
      if (isLatest()) dispatch(notifyFailure(ROUTE, error));
    } finally {
      if (isLatest()) {
        dispatch(certificatesActions.setCertificatesLoading(false));
        dispatch(certificatesActions.changeIsCertLoading(false));
      }
    }

    await dispatch(checkListed(isLatest));
  };

const checkListed =
  (isLatest: () => boolean): AppThunk<Promise<void>> =>
  (dispatch, getState) => {
    latestCheck = Date.now();
    const { userCertsList, menuChoosed } = getState().certificate;
    const certificates = userCertsList.filter(({ type, hash }) => type !== 'CRL' && hash);
    const isInView = isInSection(menuChoosed);
    const inOrder = [
      ...certificates.filter(isInView),
      ...certificates.filter((certificate) => !isInView(certificate)),
    ];
    return dispatch(checkCertificates(inOrder, isLatest));
  };

/**
 * Stores the time `at` when the certificate stores changed, and reloads the certificates, unless a load has started since: after
 * a change made in this window, the window reloads the list itself.
 */
export const loadChangedCertificates =
  (at: number): AppThunk<unknown> =>
  (dispatch) => {
    dispatch(certificatesActions.setStoresChangedAt(at));
    // If the clock was set back, `latestStart` is in the future and proves nothing, so load again.
    if (at >= latestStart || latestStart > Date.now()) return dispatch(loadCertificatesWithStatuses());
  };

/** Reads the stores again, because other programs may have changed them. Does nothing if that is already under way. */
export const refreshCertificates = (): AppThunk => (dispatch, getState) => {
  if (!getState().certificate.isCertLoading)
    void dispatch(loadCertificatesWithStatuses({ isUpdateNeeded: true }));
};

/** Whether a certificate has expired or become valid since the last check. */
const isOtherNow = ({ status, notBefore, notAfter }: PkiItem): boolean =>
  status
    ? notAfter !== undefined && isPast(notAfter)
    : notBefore !== undefined && isPast(notBefore) && +new Date(notBefore) > latestCheck;

/**
 * Checks all certificates every hour, and as soon as one expires or becomes valid. Every few hours, also renews
 * `storesChangedAt`, so that signatures are checked again.
 */
export const watchCertificates = (): AppThunk => (dispatch, getState) => {
  let latestLook = Date.now();
  setInterval(() => {
    latestLook = Math.max(latestLook, getState().certificate.storesChangedAt);
    if (!isRecent(latestLook, VERDICT_MAX_AGE)) {
      latestLook = Date.now();
      dispatch(certificatesActions.setStoresChangedAt(latestLook));
    }
    const { userCertsList, isCertificatesLoading } = getState().certificate;
    if (isCertificatesLoading) return;
    if (isRecent(latestCheck, ONE_HOUR) && !userCertsList.some(isOtherNow)) return;
    const check = ++latestLoad;
    void dispatch(checkListed(() => check === latestLoad));
  }, ONE_MINUTE);
};
