import type { PkiItem } from '../../types/pkiItem';
import { isPast } from '../text/isPast';

type Term = Pick<PkiItem, 'notBefore' | 'notAfter'>;

const isInForce = ({ notBefore, notAfter }: Term): boolean =>
  (!notBefore || isPast(notBefore)) && !(notAfter && isPast(notAfter));

/**
 * Sorts certificates that are within their validity period before all others, and then by start date, newest first. Users who
 * renew their certificate each year have several with the same name.
 */
export const newestFirst = <T extends Term>(certificates: readonly T[]): T[] =>
  certificates
    .map((certificate) => ({
      certificate,
      isNow: Number(isInForce(certificate)),
      begun: +new Date(certificate.notBefore ?? 0),
    }))
    .sort((a, b) => b.isNow - a.isNow || b.begun - a.begun)
    .map(({ certificate }) => certificate);
