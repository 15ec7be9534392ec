import { createSelector } from '@reduxjs/toolkit';
import { FolderSubtype } from '../../../constants/mailFlags';
import { nameFinder } from '../../../shared/foldText';
import type { FilteredPreviewRequest, MailFilter, PreviewPageRequest } from '../../../types/letterLists';
import { selectKeptContacts } from '../../contacts/contactLists';
import type { ContactEntry } from '../../contacts/contactsState';
import type { RootState } from '../../state';
import type { SortParams } from '../../user/userState';
import { selectChosenAccount } from '../accounts/mailAccountsSlice';
import { type ListKey, MAIL_ROUTE, REPORTS, SAVED } from '../messagesState';

const BY_DATE: SortParams = { sortBy: 'dateDataKey', sortDirection: 'DESC' };

/** The order of all lists of letters. */
export const selectLetterOrder = ({ user }: RootState): SortParams => user.sortParams[MAIL_ROUTE] ?? BY_DATE;

/** All that decides which rows a list has. */
export interface ListQuestion {
  readonly list: ListKey;
  readonly accountId: number;
  /** The account groups its letters: `showsThreads` says where that holds. */
  readonly isGrouped: boolean;
  readonly hideReports: boolean;
  readonly order: Required<Pick<PreviewPageRequest, 'orderField' | 'orderAscending'>>;
  /** What the filter asks for, in the list of what it has found. */
  readonly search?: Omit<FilteredPreviewRequest, 'startIndex' | 'stopIndex'>;
}

/** A row stands for a conversation. Where reports are left out, and among what was found, each letter has a row of its own. */
export const showsThreads = ({ list, isGrouped, hideReports, search }: ListQuestion): boolean =>
  isGrouped && !search && list !== REPORTS && (list === SAVED || !hideReports);

/** The people whose names are looked for: all contacts would be too much to send with each page of the list. */
const peopleFor = ({ From, To, containWords }: MailFilter, contacts: readonly ContactEntry[]) => {
  const finders = [From, To, containWords].filter(Boolean).map(nameFinder);
  if (finders.length === 0) return [];
  return contacts.flatMap(({ email, name, middleName, surname }) => {
    const searchByFullName = [name, middleName, surname].join('');
    return email && finders.some((isMeant) => isMeant(searchByFullName)) ? { email, searchByFullName } : [];
  });
};

const whenSearched =
  <T>(select: (state: RootState) => T) =>
  (state: RootState, list: ListKey): T | undefined =>
    list === 'filtered' ? select(state) : undefined;

/** The same object as long as the same answer is to be expected. */
export const selectListQuestion = createSelector(
  [
    (_: RootState, list: ListKey) => list,
    ({ mailAccounts }: RootState) => mailAccounts.choosedMailAccountId,
    (state: RootState) => selectChosenAccount(state)?.mailAccountCommonParams,
    selectLetterOrder,
    whenSearched(({ messages }) => messages.filter),
    whenSearched(({ messages }) => messages.filteredAmong),
    whenSearched(selectKeptContacts),
  ],
  (list, accountId, habits, { sortBy, sortDirection }, filter, among, contacts): ListQuestion => {
    const hideReports = Boolean(habits?.hideReports);
    return {
      list,
      accountId,
      isGrouped: Boolean(habits?.lettersGrouping),
      hideReports,
      order: { orderField: sortBy, orderAscending: sortDirection },
      search: filter && {
        choosedMailAccountId: accountId,
        // Without an account there are only the letters that removed ones have left.
        filter: accountId ? filter : { ...filter, localMessage: true },
        contacts: peopleFor(filter, contacts ?? []),
        among,
        // A search through all folders finds reports, too.
        hideReports: hideReports && (filter.folder !== 0 || among === FolderSubtype.allMail),
      },
    };
  },
);
