import type { PkiItem } from '../../types/pkiItem';
import { isPast } from '../text/isPast';

type Term = Pick<PkiItem, 'notBefore' | 'notAfter'>;

const isInForce = ({ notBefore, notAfter }: Term): boolean =>
  (!notBefore || isPast(notBefore)) && !(notAfter && isPast(notAfter));

/**
 * Whoever gets a new certificate each year has several of one name. Those in force come first, and of them the newest; equal ones keep
 * their order.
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
