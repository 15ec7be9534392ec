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

/** Those whose owner or, of a revocation list, whose issuer is searched for. */
function named(items: readonly PkiItem[], text: string | undefined): readonly PkiItem[] {
  const holds = textFinder(text ?? '');
  return items.filter((item) =>
    holds(item.subjectFriendlyName ?? item.issuerFriendlyName, ownerDetail(item)),
  );
}

/** Of one owner the newest certificate comes first either way: what goes down is turned round as a whole. */
function sorted<T>(data: readonly T[], sort: SortParams | undefined): readonly T[] {
  if (!sort) return data;
  const inOrder = sort.sortDirection === 'DESC' ? data.toReversed() : data;
  return sortList({ ...sort, sortBy: sort.sortBy as keyof T, data: inOrder });
}

/** What the certificates screen lists, in its order. */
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

/** What a button above the list acts on: what is ticked, or else the current row. */
export const selectCheckedCertificates = createSelector(
  [
    selectSortedCertificates,
    ({ certificate }: RootState) => certificate.checkedCertsIds[certificate.menuChoosed],
    ({ certificate }: RootState) => certificate.selectedCertId[certificate.menuChoosed],
  ],
  ({ certs }, ticked, selected): readonly PkiItem[] => chosenRows(certs, ticked, selected),
);

/** Keys of the present standard, of 256 and 512 bits. */
export const PRESENT_KEYS = ['1.2.643.7.1.1.1.1', '1.2.643.7.1.1.1.2'];

/** Files and letters can be encrypted for no other. */
export const hasPresentKey = ({ publicKeyAlgorithm = '' }: PkiItem): boolean =>
  PRESENT_KEYS.includes(publicKeyAlgorithm);

/** Many people have a certificate for signatures and another one for encryption: a check tells which is which. */
export const selectIsForEncryption = ({ certificate }: RootState, { hash = '' }: PkiItem): boolean =>
  !certificate.notForEncryption[hash];

/** One's own certificate may have come among those of others, too. */
const eachOnce = (items: readonly PkiItem[]): readonly PkiItem[] => addCertificates([], items);

/** Certificates to sign with, and those that files can be encrypted for, by the owner's name. */
const selectUsable = (categories: readonly string[], needsKey: boolean) =>
  createSelector([({ certificate }: RootState) => certificate.userCertsList], (items) =>
    sortList({
      sortBy: 'subjectFriendlyName',
      sortDirection: 'ASC',
      data: items.filter(
        ({ type, category, key, publicKeyAlgorithm }) =>
          type !== 'CRL' &&
          categories.includes(category ?? '') &&
          PRESENT_KEYS.includes(publicKeyAlgorithm ?? '') &&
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

/** The panel for choosing certificates has one order; that of a tab may be about a column of its own list. */
export const pickerOrder = (sort: SortParams | undefined): SortParams =>
  sort?.sortBy === BY_OWNER.sortBy ? sort : BY_OWNER;

/** What the panel for choosing certificates offers. `route` is that of the tab that asks. */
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
        hasPresentKey(item) &&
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

/** What a button above the containers acts on; `route` is that of the tab that shows them. */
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

/** What the form of an allowed web service offers. */
export const selectPersonalCertificatesForTrustedService = createSelector(
  [
    (state: RootState) => selectCertificatesByCategories(state, 'MY'),
    ({ user }: RootState) => user.sortParams.addTrustedServiceTable,
  ],
  (certificates, sort) => sorted<PkiItem>(certificates, sort),
);
