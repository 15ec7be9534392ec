import type { PkiItem } from '../../types/pkiItem';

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

const indexes = new WeakMap<readonly PkiItem[], ReadonlyMap<string | undefined, PkiItem>>();

/** The first of a list that is the same. Of lists that many are looked up in, such as that of the store, an index is kept. */
export function findCertificate(list: readonly PkiItem[], certificate: PkiItem): PkiItem | undefined {
  const hash = hashOf(certificate);
  const index = indexes.get(list) ?? new Map(list.toReversed().map((one) => [hashOf(one), one]));
  indexes.set(list, index);
  return hash === undefined ? undefined : index.get(hash);
}

/** Tells of many certificates, one after the other, whether they are in a list. */
export function certificateFinder(list: readonly PkiItem[]): (certificate: PkiItem) => boolean {
  const known = new Set(list.map(hashOf));
  return (certificate) => {
    const hash = hashOf(certificate);
    return hash !== undefined && known.has(hash);
  };
}

/**
 * Adds the certificates that a list lacks. One with its text replaces a record that only names it. Returns `chosen` itself if nothing
 * changes.
 */
export function addCertificates(
  chosen: readonly PkiItem[],
  added: readonly PkiItem[] | null | undefined,
): readonly PkiItem[] {
  const known = new Set(chosen.map(hashOf));
  const others = (added ?? []).filter((certificate) => {
    const hash = hashOf(certificate);
    return hash === undefined || (!known.has(hash) && known.add(hash));
  });
  const whole = (added ?? []).filter(({ x509 }) => x509);
  const completed = chosen.map((one) => (one.x509 ? one : (findCertificate(whole, one) ?? one)));
  const isSame = others.length === 0 && completed.every((one, place) => one === chosen[place]);
  return isSame ? chosen : [...completed, ...others];
}

export const withoutCertificates = (
  chosen: readonly PkiItem[],
  removed: readonly PkiItem[],
): readonly PkiItem[] => {
  const isRemoved = certificateFinder(removed);
  return chosen.filter((certificate) => !isRemoved(certificate));
};
