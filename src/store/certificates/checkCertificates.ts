import { CA_RETRY_DELAY } from '../../constants/time';
import { endsWithin } from '../../shared/endsWithin';
import type { PkiItem } from '../../types/pkiItem';
import { Batcher } from '../Batcher';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { withStatusOrImportHint, needsImport } from './withCurrentStatus';
import { type CheckedStatus, certificatesActions } from './certificatesSlice';

/** Number of parallel checks, low enough to leave the backend worker free for other requests. */
const CHECKED_AT_ONCE = 16;
/**
 * Milliseconds. A check that takes longer is only waiting for a revocation service, so it no longer counts as one of
 * `CHECKED_AT_ONCE`, and the next one starts.
 */
const SLOW_MS = 150;

export type Answer = CheckedStatus & Pick<PkiItem, 'isUnanswered' | 'isRevoked'>;

/**
 * Checks certificates in the given order, and shows each status as soon as it is known. If a revocation service was unreachable,
 * checks again later, as long as `isWanted` returns true.
 */
export const checkCertificates =
  (certificates: readonly PkiItem[], isWanted: () => boolean): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const waiting = [...certificates];
    const unanswered: PkiItem[] = [];
    const gathered = new Batcher<CheckedStatus>((checked) => {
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
        if (!(await endsWithin(SLOW_MS, checking))) slow.push(checking);
      }
    };
    await Promise.all(Array.from({ length: CHECKED_AT_ONCE }, checkNext));
    await Promise.all(slow);
    gathered.handOver();
    if (unanswered.length === 0) return;
    setTimeout(() => isWanted() && void dispatch(checkCertificates(unanswered, isWanted)), CA_RETRY_DELAY);
  };

/** Checks a certificate, and updates its status on all screens. */
const askNow =
  (certificate: PkiItem): AppThunk<Promise<Answer | undefined>> =>
  async (dispatch) => {
    const answer = await ask(certificate);
    if (answer) dispatch(certificatesActions.setUserCertsStatuses([answer]));
    return answer;
  };

/** An unknown revocation status does not count against a certificate. */
const isUsable = (answer: Answer | undefined): boolean =>
  answer?.status === true || answer?.isUnproven === true;

/** Checks whether a certificate is valid and may be used for signing. Some are issued for encryption only. */
export const maySignNow =
  (certificate: PkiItem): AppThunk<Promise<boolean>> =>
  async (dispatch) =>
    isUsable(await dispatch(askNow(certificate))) && isUsable(await ask(certificate, true));

/** Returns why a certificate cannot be used for signing now, or "" if the reason is unknown; undefined if it can be used. */
export const whyNotToSign =
  (certificate: PkiItem): AppThunk<Promise<string | undefined>> =>
  async (dispatch, getState) => {
    if (needsImport(getState(), certificate)) return withStatusOrImportHint(getState(), certificate).reason;
    return (await dispatch(maySignNow(certificate)))
      ? undefined
      : ((await ask(certificate, true))?.reason ?? '');
  };

/**
 * Checks certificates, updates their status on all screens, and returns the results. Certificates whose check has failed are
 * missing.
 */
export const checkCertificatesOnce =
  (certificates: readonly PkiItem[]): AppThunk<Promise<ReadonlyMap<PkiItem, Answer>>> =>
  async (dispatch) => {
    const waiting = [...certificates];
    const answers = new Map<PkiItem, Answer>();
    const checkNext = async (): Promise<void> => {
      for (let next = waiting.shift(); next; next = waiting.shift()) {
        const answer = await ask(next);
        if (answer) answers.set(next, answer);
      }
    };
    await Promise.all(Array.from({ length: CHECKED_AT_ONCE }, checkNext));
    dispatch(certificatesActions.setUserCertsStatuses([...answers.values()]));
    return answers;
  };

/** Returns undefined if the check itself fails. The status then stays unknown. */
async function ask(certificate: PkiItem, isForSigning = false): Promise<Answer | undefined> {
  try {
    const question = isForSigning ? { ...certificate, isForSigning } : certificate;
    const { data, ...why } = await invokeBackend('getCertStatus', question);
    if (data === undefined) return undefined;
    return { isNotForEncryption: false, ...why, hash: certificate.hash!, status: data };
  } catch {
    return undefined;
  }
}
