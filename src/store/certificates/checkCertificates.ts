import { ASK_AGAIN_AFTER } from '../../constants/time';
import type { PkiItem } from '../../types/pkiItem';
import { Gathering } from '../Gathering';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { type CheckedStatus, certificatesActions } from './certificatesSlice';

/** Few enough to leave the worker free for others. */
const CHECKED_AT_ONCE = 16;
/** A check that takes longer waits for a revocation service: nobody else has to wait with it. */
const SLOW_MS = 150;

type Answer = CheckedStatus & Pick<PkiItem, 'isUnanswered'>;

/**
 * Checks certificates in the given order, and shows the status of each as it becomes known. Those whose authority was out of
 * reach are checked again, as long as it is wanted.
 */
export const checkCertificates =
  (certificates: readonly PkiItem[], isWanted: () => boolean): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const waiting = [...certificates];
    const unanswered: PkiItem[] = [];
    const gathered = new Gathering<CheckedStatus>((checked) => {
      if (isWanted()) dispatch(certificatesActions.setUserCertsStatuses(checked));
    });
    const slow: Promise<void>[] = [];
    const check = async (certificate: PkiItem): Promise<void> => {
      const answer = await ask(certificate);
      if (answer) gathered.add(answer);
      if (answer?.isUnanswered) unanswered.push(certificate);
    };
    const checkNext = async (): Promise<void> => {
      for (let next = waiting.shift(); next && isWanted(); next = waiting.shift()) {
        const checking = check(next);
        if (!(await endsSoon(checking))) slow.push(checking);
      }
    };
    await Promise.all(Array.from({ length: CHECKED_AT_ONCE }, checkNext));
    await Promise.all(slow);
    gathered.handOver();
    if (unanswered.length === 0) return;
    setTimeout(() => isWanted() && void dispatch(checkCertificates(unanswered, isWanted)), ASK_AGAIN_AFTER);
  };

/** Whether a certificate is valid at this moment; every screen that shows it knows then, too. */
export const isValidNow =
  (certificate: PkiItem): AppThunk<Promise<boolean>> =>
  async (dispatch) => {
    const answer = await ask(certificate);
    if (answer) dispatch(certificatesActions.setUserCertsStatuses([answer]));
    return answer?.status === true;
  };

/** The same for whoever is about to sign: his key may be for encryption alone, and nobody would accept the signature. */
export const maySignNow =
  (certificate: PkiItem): AppThunk<Promise<boolean>> =>
  async (dispatch) =>
    (await dispatch(isValidNow(certificate))) && (await ask(certificate, true))?.status === true;

async function endsSoon(work: Promise<void>): Promise<boolean> {
  let timer: ReturnType<typeof setTimeout>;
  const patience = new Promise<boolean>((resolve) => (timer = setTimeout(resolve, SLOW_MS, false)));
  return Promise.race([work.then(() => true), patience]).finally(() => clearTimeout(timer));
}

/** Nothing when the check itself has failed: then the status stays unknown. */
async function ask(certificate: PkiItem, isForSigning = false): Promise<Answer | undefined> {
  try {
    const question = isForSigning ? { ...certificate, isForSigning } : certificate;
    const { data, ...why } = await invokeBackend('getCertStatus', question);
    return data === undefined ? undefined : { ...why, hash: certificate.hash!, status: data };
  } catch {
    return undefined;
  }
}
