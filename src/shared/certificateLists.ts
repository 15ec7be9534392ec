import type { PkiItem } from '../types/pkiItem';

/** One certificate may come from the store and from a contact: their ids differ then, their thumbprints do not. */
export function isSameCertificate(a: PkiItem, b: PkiItem): boolean {
  const hash = hashOf(a);
  return hash !== undefined && hash === hashOf(b);
}

/** Of some profiles from earlier installations only the id was kept, which ends in the thumbprint: "CRYPTOPRO_MY_AB12". */
const hashOf = ({ hash, id }: PkiItem): string | undefined =>
  hash || id?.slice(id.lastIndexOf('_') + 1).toLowerCase();

/** A certificate may lie among the personal ones and among those of others, too: only the one in the same store is meant. */
export const isSameInStore = (a: PkiItem, b: PkiItem): boolean =>
  isSameCertificate(a, b) && a.category === b.category;

export const addCertificates = (
  chosen: readonly PkiItem[],
  added: readonly PkiItem[] | null | undefined,
): readonly PkiItem[] =>
  (added ?? []).reduce(
    (all, certificate) =>
      all.some((one) => isSameCertificate(one, certificate)) ? all : [...all, certificate],
    chosen,
  );

export const withoutCertificates = (
  chosen: readonly PkiItem[],
  removed: readonly PkiItem[],
): readonly PkiItem[] =>
  chosen.filter((certificate) => !removed.some((one) => isSameCertificate(one, certificate)));
