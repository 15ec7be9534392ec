import type { PkiItem } from '../../types/pkiItem';

/** Compares the thumbprints. The ids of a certificate differ if one record is from the store and the other from a contact. */
export function isSameCertificate(a: PkiItem, b: PkiItem): boolean {
  const hash = hashOf(a);
  return hash !== undefined && hash === hashOf(b);
}

/**
 * Returns the thumbprint. Some signing profiles of earlier installations contain only the id of their certificate, which ends
 * with the thumbprint: "CRYPTOPRO_MY_AB12".
 */
const hashOf = ({ hash, id }: PkiItem): string | undefined =>
  hash || id?.slice(id.lastIndexOf('_') + 1).toLowerCase();

/** Also compares the store, because a certificate may be both in the personal store and in that of other users. */
export const isSameInStore = (a: PkiItem, b: PkiItem): boolean =>
  isSameCertificate(a, b) && a.category === b.category;

const indexes = new WeakMap<readonly PkiItem[], ReadonlyMap<string | undefined, PkiItem>>();

/**
 * Returns the first record of the certificate in a list. Caches an index for each list, because many certificates are looked up
 * in the same one.
 */
export function findCertificate(list: readonly PkiItem[], certificate: PkiItem): PkiItem | undefined {
  const hash = hashOf(certificate);
  const index = indexes.get(list) ?? new Map(list.toReversed().map((one) => [hashOf(one), one]));
  indexes.set(list, index);
  return hash === undefined ? undefined : index.get(hash);
}

/** Returns a function that tells whether a certificate is in the list. Fast for many certificates. */
export function certificateFinder(list: readonly PkiItem[]): (certificate: PkiItem) => boolean {
  const known = new Set(list.map(hashOf));
  return (certificate) => {
    const hash = hashOf(certificate);
    return hash !== undefined && known.has(hash);
  };
}

/**
 * Adds the certificates that a list lacks. Records without `x509` are replaced by added ones that have it. Returns `chosen`
 * itself if nothing changes.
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
