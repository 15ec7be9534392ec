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

/** The order of all lists of letters. */
export const selectLetterOrder = ({ user }: RootState): SortParams => user.sortParams[MAIL_ROUTE] ?? BY_DATE;

/** All that decides which rows a list has. */
export interface ListQuery {
  readonly list: ListKey;
  readonly accountId: number;
  /** The account groups its letters: `showsThreads` says where that holds. */
  readonly isGrouped: boolean;
  /** The account keeps reports apart: `leavesReportsOut` says where that holds. */
  readonly hideReports: boolean;
  /** Holds whatever was deleted, reports as well, each letter for itself. */
  readonly isTrash: boolean;
  readonly order: Required<Pick<PreviewPageRequest, 'orderField' | 'orderAscending'>>;
  /** What the filter asks for, in the list of what it has found. */
  readonly search?: Omit<FilteredPreviewRequest, 'startIndex' | 'stopIndex'>;
}

/**
 * A row stands for a conversation. Where reports are left out, in the trash, and among what was found, each letter has a row of its
 * own.
 */
export const showsThreads = ({ list, isGrouped, hideReports, isTrash, search }: ListQuery): boolean =>
  isGrouped && !isTrash && !search && list !== REPORTS && (list === SAVED || !hideReports);

export const leavesReportsOut = ({ hideReports, isTrash }: ListQuery): boolean => hideReports && !isTrash;

/** The people whose names are looked for: all contacts would be too much to send with each page of the list. */
const peopleFor = ({ From, To, containWords }: MailFilter, contacts: readonly ContactEntry[]) => {
  const finders = [From, To, containWords].filter(Boolean).map(nameFinder);
  if (finders.length === 0) return [];
  return contacts.flatMap(({ email, name, middleName, surname }) => {
    // As people write it: with the patronymic and without, the surname first or last.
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

/** What kind of folder a list is about; nothing for letters from several. */
const kindOf = ({ messages }: RootState, list: ListKey) => {
  const id = list === 'filtered' ? messages.filter.folder : Number(/^folder\.(\d+)$/.exec(list)?.[1] ?? 0);
  return id ? getFolderById(messages.folders, id)?.parsedFlags : undefined;
};

/** Of letters that the user has written the recipients are named: a folder of sent letters, or of drafts. */
export const selectShowsRecipients = (state: RootState, list: ListKey): boolean => {
  // Letters that were found in all folders may have come from anybody.
  const kind = kindOf(state, list);
  return Boolean(kind?.SentMail || kind?.Drafts);
};

/** The same object as long as the same answer is to be expected. */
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
        // Without an account there are only the letters that removed ones have left.
        filter: accountId ? filter : { ...filter, localMessage: true },
        contacts: peopleFor(filter, contacts ?? []),
        among,
        // What stands in that list is found from there, whosever it is.
        isAllMail,
        // A search through all folders finds reports, too.
        hideReports: areReportsApart && !isTrash && (filter.folder !== 0 || among === FolderSubtype.allMail),
      },
    };
  },
);
