import type { PkiItem } from '../../types/pkiItem';
import { Gathering } from '../Gathering';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { tellFailure } from '../user/tellFailure';
import { type CheckedStatus, certificatesActions } from './certificatesSlice';
import { isInSection } from './lists';

const ROUTE = '/settings';

/** Few enough to leave the worker free for others. */
const CHECKED_AT_ONCE = 16;
/** A check that takes longer waits for a revocation service: nobody else has to wait with it. */
const SLOW_MS = 150;

let latestLoad = 0;
let latestStart = 0;

/**
 * Lists what the stores hold at once, then checks each certificate and shows its status as it becomes known: those in view
 * first. Another load ends the checks of this one.
 */
export const loadCertificates =
  ({ isUpdateNeeded = false } = {}): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const load = ++latestLoad;
    latestStart = Date.now();
    const isLatest = () => load === latestLoad;
    dispatch(certificatesActions.setCertificatesLoading(true));
    if (isUpdateNeeded) dispatch(certificatesActions.changeIsCertLoading(true));
    try {
      const { data, errorMsgs } = await invokeBackend('getCerts', isUpdateNeeded);
      if (!isLatest()) return;
      if (data) dispatch(certificatesActions.saveUserCerts(data));
      dispatch(tellFailure(ROUTE, errorMsgs));
    } catch (error) {
      if (isLatest()) dispatch(tellFailure(ROUTE, error));
    } finally {
      if (isLatest()) {
        dispatch(certificatesActions.setCertificatesLoading(false));
        dispatch(certificatesActions.changeIsCertLoading(false));
      }
    }

    const { userCertsList, menuChoosed } = getState().certificate;
    const certificates = userCertsList.filter(({ type, hash }) => type !== 'CRL' && hash);
    const isInView = isInSection(menuChoosed);
    const waiting = [
      ...certificates.filter(isInView),
      ...certificates.filter((certificate) => !isInView(certificate)),
    ];
    const gathered = new Gathering<CheckedStatus>((checked) => {
      if (isLatest()) dispatch(certificatesActions.setUserCertsStatuses(checked));
    });
    const slow: Promise<void>[] = [];
    const checkNext = async (): Promise<void> => {
      for (let next = waiting.shift(); next && isLatest(); next = waiting.shift()) {
        const check = checkedStatus(next).then((checked) => checked && gathered.add(checked));
        if (!(await endsSoon(check))) slow.push(check);
      }
    };
    await Promise.all(Array.from({ length: CHECKED_AT_ONCE }, checkNext));
    await Promise.all(slow);
    gathered.handOver();
  };

/** The stores changed at this time: after changes of its own the window has begun to load by then. */
export const loadChangedCertificates = (at: number): AppThunk<unknown> | undefined =>
  at < latestStart ? undefined : loadCertificates();

/** Reads the stores anew, as they may have been changed by other programs. One that is under way is enough. */
export const refreshCertificates = (): AppThunk => (dispatch, getState) => {
  if (!getState().certificate.isCertLoading) void dispatch(loadCertificates({ isUpdateNeeded: true }));
};

async function endsSoon(work: Promise<void>): Promise<boolean> {
  let timer: ReturnType<typeof setTimeout>;
  const patience = new Promise<boolean>((resolve) => (timer = setTimeout(resolve, SLOW_MS, false)));
  return Promise.race([work.then(() => true), patience]).finally(() => clearTimeout(timer));
}

/** Nothing when the check itself has failed: then the status stays unknown. */
async function checkedStatus(certificate: PkiItem): Promise<CheckedStatus | undefined> {
  try {
    const { data, reason } = await invokeBackend('getCertStatus', certificate);
    return data === undefined ? undefined : { hash: certificate.hash!, status: data, reason };
  } catch {
    return undefined;
  }
}
