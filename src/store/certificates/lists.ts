import { createSelector } from '@reduxjs/toolkit';
import { addCertificates } from '../../shared/certificates/certificateLists';
import { ownerDetail } from '../../shared/certificates/certificateNames';
import { textFinder } from '../../shared/text/foldText';
import { sortList } from '../../shared/lists';
import type { KeyContainer } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';
import { chosenRows } from '../chosenRows';
import type { RootState } from '../state';
import type { SortParams } from '../user/userState';
import type { CertificateSection } from './certificatesState';

const ROUTE = '/settings';

/** Stores whose certificates a section lists; revocation lists have a section of their own. */
const CATEGORIES: Readonly<Record<CertificateSection, readonly string[]>> = {
  MyAll: ['MY'],
  AddressBook: ['AddressBook'],
  CaAndRoot: ['ROOT', 'CA'],
  Request: ['Request'],
  CRL: [],
  KEYS: [],
};

export const isInSection =
  (section: CertificateSection) =>
  ({ type, category }: PkiItem): boolean =>
    section === 'CRL' ? type === 'CRL' : type !== 'CRL' && CATEGORIES[section].includes(category ?? '');

/** Filters certificates by owner, and CRLs by issuer. */
function named(items: readonly PkiItem[], text: string | undefined): readonly PkiItem[] {
  const holds = textFinder(text ?? '');
  return items.filter((item) =>
    holds(item.subjectFriendlyName ?? item.issuerFriendlyName, ownerDetail(item)),
  );
}

/**
 * Sorts a list, but keeps the order of rows with equal values, such as an owner's certificates from new to old. For "DESC",
 * `sortList` would reverse these rows, so they are reversed before.
 */
function sorted<T>(data: readonly T[], sort: SortParams | undefined): readonly T[] {
  if (!sort) return data;
  const inOrder = sort.sortDirection === 'DESC' ? data.toReversed() : data;
  return sortList({ ...sort, sortBy: sort.sortBy as keyof T, data: inOrder });
}

/** Rows of the certificates screen, in the order shown. */
export const selectSortedCertificates = createSelector(
  [
    ({ certificate }: RootState) => certificate.userCertsList,
    ({ certificate }: RootState) => certificate.menuChoosed,
    ({ user }: RootState) => user.searchString[ROUTE],
    ({ user }: RootState) => user.sortParams[ROUTE],
  ],
  (items, section, text, sort) => {
    const certs = sorted(named(items.filter(isInSection(section)), text), sort);
    return { certs, ids: certs.flatMap(({ id }) => id ?? []) };
  },
);

/** Ticked rows of the certificates screen, or else the selected one. */
export const selectCheckedCertificates = createSelector(
  [
    selectSortedCertificates,
    ({ certificate }: RootState) => certificate.checkedCertsIds[certificate.menuChoosed],
    ({ certificate }: RootState) => certificate.selectedCertId[certificate.menuChoosed],
  ],
  ({ certs }, ticked, selected): readonly PkiItem[] => chosenRows(certs, ticked, selected),
);

/** Public key algorithms of GOST R 34.10-2012, with 256 and 512 bits. */
export const SUPPORTED_KEY_ALGORITHMS = ['1.2.643.7.1.1.1.1', '1.2.643.7.1.1.1.2'];

/** Whether files and letters can be encrypted for this kind of key. */
export const hasSupportedKeyAlgorithm = ({ publicKeyAlgorithm = '' }: PkiItem): boolean =>
  SUPPORTED_KEY_ALGORITHMS.includes(publicKeyAlgorithm);

/** False if a check has found that the certificate can be used for signing only. */
export const selectIsForEncryption = ({ certificate }: RootState, { hash = '' }: PkiItem): boolean =>
  !certificate.notForEncryption[hash];

/** Removes duplicates: the user's own certificate may also be among those of other people. */
const eachOnce = (items: readonly PkiItem[]): readonly PkiItem[] => addCertificates([], items);

/** Certificates of the given stores with a supported key, sorted by owner. */
const selectUsable = (categories: readonly string[], needsKey: boolean) =>
  createSelector([({ certificate }: RootState) => certificate.userCertsList], (items) =>
    sortList({
      sortBy: 'subjectFriendlyName',
      sortDirection: 'ASC',
      data: items.filter(
        ({ type, category, key, publicKeyAlgorithm }) =>
          type !== 'CRL' &&
          categories.includes(category ?? '') &&
          SUPPORTED_KEY_ALGORITHMS.includes(publicKeyAlgorithm ?? '') &&
          (key || !needsKey),
      ),
    }),
  );
export const selectSigners = selectUsable(['MY'], true);
export const selectRecipients = createSelector(
  [selectUsable(['MY', 'AddressBook'], false), ({ certificate }: RootState) => certificate.notForEncryption],
  (items, notForEncryption) => eachOnce(items.filter(({ hash = '' }) => !notForEncryption[hash])),
);

const needsPrivateKey = (typeOperation: string): boolean =>
  ['sign', 'processSign', 'processSignPdf'].includes(typeOperation) ||
  typeOperation.startsWith('mailAccount.');

const BY_OWNER: SortParams = { sortBy: 'subjectFriendlyName', sortDirection: 'ASC' };

/**
 * Sort order of the panel for choosing certificates. It is always sorted by owner, because the tab may be sorted by a column that
 * the panel lacks.
 */
export const pickerOrder = (sort: SortParams | undefined): SortParams =>
  sort?.sortBy === BY_OWNER.sortBy ? sort : BY_OWNER;

/** Certificates that the panel for choosing certificates offers. `route` is the tab that has opened it. */
export const selectPickerCertificates = createSelector(
  [
    ({ certificate }: RootState) => certificate.userCertsList,
    ({ certificate }: RootState) => certificate.settingsCertificatesPanel.typeCertificates,
    ({ certificate }: RootState) => certificate.settingsCertificatesPanel.typeOperation,
    ({ certificate }: RootState) => certificate.settingsCertificatesPanel.searchString,
    ({ user }: RootState, route: string) => user.sortParams[route],
  ],
  (items, categories, typeOperation, text, sort): readonly PkiItem[] => {
    const holds = textFinder(text);
    const offered = items.filter(
      (item) =>
        item.category &&
        categories.includes(item.category) &&
        hasSupportedKeyAlgorithm(item) &&
        (item.key || !needsPrivateKey(typeOperation)) &&
        holds(item.subjectFriendlyName, ownerDetail(item)),
    );
    return sorted(eachOnce(offered), pickerOrder(sort));
  },
);

export const selectSortedContainers = createSelector(
  [
    ({ certificate }: RootState) => certificate.containers,
    ({ user }: RootState, route: string) => user.searchString[route],
    ({ user }: RootState, route: string) => user.sortParams[route],
  ],
  (containers, text = '', sort) => {
    const holds = textFinder(text);
    const found = containers.filter(({ friendlyName }) => holds(friendlyName));
    const shown = sorted<KeyContainer>(found, sort);
    return { containers: shown, ids: shown.map(({ id }) => id) };
  },
);

/** Ticked key containers, or else the selected one. `route` is the tab that lists them. */
export const selectCheckedContainers = createSelector(
  [
    selectSortedContainers,
    ({ certificate }: RootState, route: string) => certificate.idsOfSelectedContainers[route],
    ({ certificate }: RootState, route: string) => certificate.selectedContainerId[route],
  ],
  ({ containers }, ticked, selected): readonly KeyContainer[] => chosenRows(containers, ticked, selected),
);

/** Certificates of the named stores, such as "MY". */
export const selectCertificatesByCategories = createSelector(
  [
    ({ certificate }: RootState) => certificate.userCertsList,
    (_: RootState, categories: string) => categories,
  ],
  (items, categories) =>
    items.filter(({ type, category }) => type !== 'CRL' && category && categories.includes(category)),
);

/** The user's own certificates, as the form for a trusted web service lists them. */
export const selectPersonalCertificatesForTrustedService = createSelector(
  [
    (state: RootState) => selectCertificatesByCategories(state, 'MY'),
    ({ user }: RootState) => user.sortParams.addTrustedServiceTable,
  ],
  (certificates, sort) => sorted<PkiItem>(certificates, sort),
);
