import { createSelector } from '@reduxjs/toolkit';
import { FolderSubtype } from '../../../constants/mailFlags';
import { nameFinder } from '../../../shared/text/foldText';
import { getFolderById } from '../../../shared/mail/mailFolders';
import type { FilteredPreviewRequest, MailFilter, PreviewPageRequest } from '../../../types/letterLists';
import { selectKeptContacts } from '../../contacts/contactLists';
import type { ContactEntry } from '../../contacts/contactsState';
import type { RootState } from '../../state';
import type { SortParams } from '../../user/userState';
import { selectAreReportsApart, selectChosenAccount } from '../accounts/mailAccountsSlice';
import { type ListKey, MAIL_ROUTE, REPORTS, SAVED } from '../messagesState';

export const BY_DATE: SortParams = { sortBy: 'dateDataKey', sortDirection: 'DESC' };

/** The sort order that all lists of letters share. */
export const selectLetterOrder = ({ user }: RootState): SortParams => user.sortParams[MAIL_ROUTE] ?? BY_DATE;

/** Everything that determines the rows of a list. */
export interface ListQuery {
  readonly list: ListKey;
  readonly accountId: number;
  /** Whether the account groups letters. Not every list does so: see `showsThreads`. */
  readonly isGrouped: boolean;
  /**
   * Whether the account lists reports (delivery and read receipts) separately. Not every list leaves them out: see
   * `hidesReports`.
   */
  readonly hideReports: boolean;
  /** Whether the list is the trash, which shows each deleted letter in its own row, including reports. */
  readonly isTrash: boolean;
  readonly order: Required<Pick<PreviewPageRequest, 'orderField' | 'orderAscending'>>;
  /** The conditions of the filter; only for the list of search results. */
  readonly search?: Omit<FilteredPreviewRequest, 'startIndex' | 'stopIndex'>;
}

/**
 * Whether each row of the list is a conversation, and not a single letter. Search results, the trash and the list of reports
 * never have conversations. With `hideReports`, only the list of letters saved on this device (`SAVED`) has them.
 */
export const showsThreads = ({ list, isGrouped, hideReports, isTrash, search }: ListQuery): boolean =>
  isGrouped && !isTrash && !search && list !== REPORTS && (list === SAVED || !hideReports);

export const hidesReports = ({ hideReports, isTrash }: ListQuery): boolean => hideReports && !isTrash;

/** The contacts whose names match the search. Sending all contacts with each request would be too much. */
const peopleFor = ({ From, To, containWords }: MailFilter, contacts: readonly ContactEntry[]) => {
  const finders = [From, To, containWords].filter(Boolean).map(nameFinder);
  if (finders.length === 0) return [];
  return contacts.flatMap(({ email, name, middleName, surname }) => {
    // Names are matched with the patronymic and without it, and with the surname first or last.
    const searchByFullName = [
      [name, middleName, surname],
      [name, surname],
      [surname, name, middleName],
    ]
      .map((parts) => parts.join(''))
      .join('|');
    return email && finders.some((isMeant) => isMeant(searchByFullName)) ? { email, searchByFullName } : [];
  });
};

const whenSearched =
  <T>(select: (state: RootState) => T) =>
  (state: RootState, list: ListKey): T | undefined =>
    list === 'filtered' ? select(state) : undefined;

/** The kind of folder that a list shows; undefined if it has letters of several folders. */
const kindOf = ({ messages }: RootState, list: ListKey) => {
  const id = list === 'filtered' ? messages.filter.folder : Number(/^folder\.(\d+)$/.exec(list)?.[1] ?? 0);
  return id ? getFolderById(messages.folders, id)?.parsedFlags : undefined;
};

/** Whether the list names recipients instead of senders. This is so in folders of sent letters and of drafts. */
export const selectShowsRecipients = (state: RootState, list: ListKey): boolean => {
  // Results of a search through all folders name senders, because they can include received letters.
  const kind = kindOf(state, list);
  return Boolean(kind?.SentMail || kind?.Drafts);
};

/** Returns the same object until one of its inputs changes, so that queries can be compared with `===`. */
export const selectListQuery = createSelector(
  [
    (_: RootState, list: ListKey) => list,
    ({ mailAccounts }: RootState) => mailAccounts.choosedMailAccountId,
    (state: RootState) => selectChosenAccount(state)?.mailAccountCommonParams,
    selectLetterOrder,
    selectShowsRecipients,
    whenSearched(({ messages }) => messages.filter),
    whenSearched(({ messages }) => messages.filteredAmong),
    whenSearched(
      ({ messages: { selectedFolderId, selectedFolderSubtype } }) =>
        !selectedFolderId && selectedFolderSubtype === FolderSubtype.allMail,
    ),
    whenSearched(selectKeptContacts),
    selectAreReportsApart,
    (state: RootState, list: ListKey) => Boolean(kindOf(state, list)?.Trash),
  ],
  (
    list,
    accountId,
    habits,
    { sortBy, sortDirection },
    showsRecipients,
    filter,
    among,
    isAllMail,
    contacts,
    areReportsApart,
    isTrash,
  ): ListQuery => {
    return {
      list,
      accountId,
      isGrouped: Boolean(habits?.lettersGrouping),
      hideReports: Boolean(habits?.hideReports),
      isTrash,
      order: {
        orderField: showsRecipients && sortBy === 'contactNameDataKey' ? 'recipientDataKey' : sortBy,
        orderAscending: sortDirection,
      },
      search: filter && {
        choosedMailAccountId: accountId,
        // Without an account, there are only saved letters of removed accounts.
        filter: accountId ? filter : { ...filter, localMessage: true },
        contacts: peopleFor(filter, contacts ?? []),
        among,
        // "Все входящие" shows letters of all accounts, so a search that starts there covers them too.
        isAllMail,
        // Leave reports out if the searched folder or list does not show them. A search through all folders finds them.
        hideReports: areReportsApart && !isTrash && (filter.folder !== 0 || among === FolderSubtype.allMail),
      },
    };
  },
);
