import { isPast } from '../../shared/isPast';
import type { PkiItem } from '../../types/pkiItem';

const isInForce = ({ notBefore, notAfter }: PkiItem): boolean =>
  (!notBefore || isPast(notBefore)) && !(notAfter && isPast(notAfter));

/**
 * Whoever gets a new certificate each year has several of one name. Lists keep this order where their own says nothing: those in
 * force come first, and of them the newest.
 */
export const newestFirst = (certificates: readonly PkiItem[]): PkiItem[] =>
  certificates
    .map((certificate) => ({
      certificate,
      isNow: Number(isInForce(certificate)),
      begun: +new Date(certificate.notBefore ?? 0),
    }))
    .sort((a, b) => b.isNow - a.isNow || b.begun - a.begun)
    .map(({ certificate }) => certificate);
