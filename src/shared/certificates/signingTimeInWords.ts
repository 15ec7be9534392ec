import { ONE_HOUR } from '../../constants/time';
import type { DateOrIso } from '../../types/fileInfo';
import type { PkiItem } from '../../types/pkiItem';
import { longTime } from '../text/dates';

/** Allowed difference between the clocks of signers, CAs and this computer. */
const TOLERANCE = ONE_HOUR;

/**
 * Returns the signing time that the signer has stated, with a remark if it is impossible. The signer can state any time without
 * making the signature invalid.
 */
export function signingTimeInWords(
  signingTime: DateOrIso | undefined,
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
