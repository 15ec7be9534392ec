import { ONE_HOUR } from '../../constants/time';
import type { Moment } from '../../types/fileInfo';
import type { PkiItem } from '../../types/pkiItem';
import { longTime } from '../text/dates';

/** The clocks of signers, authorities and this computer need not agree. */
const TOLERANCE = ONE_HOUR;

/**
 * When a signature was made, by the signer's own clock: he can write any time there, and the signature holds all the same. One
 * that cannot be true is shown as such.
 */
export function signingTimeInWords(
  signingTime: Moment | undefined,
  certificate: PkiItem | undefined,
  inWords = longTime,
): string {
  const text = inWords(signingTime);
  if (!text) return '';
  const time = new Date(signingTime!).getTime();
  if (time > Date.now() + TOLERANCE) return `${text} (это время ещё не наступило)`;
  const { notBefore } = certificate ?? {};
  return notBefore && time < new Date(notBefore).getTime() - TOLERANCE
    ? `${text} (сертификата тогда ещё не было)`
    : text;
}
