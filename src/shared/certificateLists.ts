import type { PkiItem } from '../types/pkiItem';

/** One certificate may come from the store and from a contact: their ids differ then, their thumbprints do not. */
export const isSameCertificate = (a: PkiItem, b: PkiItem): boolean =>
  a.hash && b.hash ? a.hash === b.hash : a.id !== undefined && a.id === b.id;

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
