import { FolderSubtype } from '../../../constants/mailFlags';
import { translateFolderNameToRu } from '../../../shared/mailFolders';
import { groupFoldersForDisplay } from '../../../shared/mailFolderGroups';
import type { ItemCounts } from '../../../types/mailResults';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { tellFailure } from '../../user/tellFailure';
import { selectChosenAccount } from '../accounts/mailAccountsSlice';
import { messagesActions } from '../messagesSlice';
import { type FolderCounters, MAIL_ROUTE, type MailFolderEntry } from '../messagesState';

const countersOf = (letters: ItemCounts, threads: ItemCounts): FolderCounters => ({
  messageCount: letters.total,
  messageUnread: letters.unread,
  threadCount: threads.total,
  threadUnread: threads.unread,
});

/** Letters and conversations of a folder, or of all mail without one. */
const count = async (request: Parameters<typeof invokeBackend<'getMessagesCount'>>[1]) =>
  countersOf(
    ...(await Promise.all([
      invokeBackend('getMessagesCount', request),
      invokeBackend('getThreadsCount', request),
    ])),
  );

async function loadFolders(accountId: number): Promise<MailFolderEntry[]> {
  const folders = await invokeBackend('getAllMailFolders', accountId);
  return folders.map((folder) => ({
    ...folder,
    decodedName: translateFolderNameToRu(folder.decodedName ?? folder.name ?? ''),
  }));
}

/** Letters that are kept on this device alone. */
export const refreshSavedLetters = (): AppThunk<Promise<void>> => async (dispatch) => {
  const [letters, threads] = await Promise.all([
    invokeBackend('getLocalMessagesCount'),
    invokeBackend('getLocalThreadsCount'),
  ]);
  const counters = countersOf(letters, threads);
  dispatch(messagesActions.setVirtualFolderMsgsCount({ subtype: FolderSubtype.localMail, ...counters }));
};

const refreshAllMail =
  (hideReports: boolean): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const counters = await count({ hideReports });
    dispatch(messagesActions.setVirtualFolderMsgsCount({ subtype: FolderSubtype.allMail, ...counters }));
  };

const refreshReports =
  (accountId: number): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const reports = await invokeBackend('getReportsCount', { params: { accountId } });
    const counters = countersOf(reports, { total: 0, unread: 0 });
    dispatch(messagesActions.setVirtualFolderMsgsCount({ subtype: FolderSubtype.reports, ...counters }));
  };

/** The chosen account's folders appear at once, and their counters all together a little later. */
const refreshOwnFolders =
  (accountId: number, hideReports: boolean): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const folders = await loadFolders(accountId);
    const known = new Map(getState().messages.folders[accountId]?.map((folder) => [folder.id, folder]));
    const setFolders = (foldersToSet: readonly MailFolderEntry[]): void => {
      // Another account may have been chosen, or this one removed, while the answer was on its way.
      if (getState().mailAccounts.choosedMailAccountId === accountId)
        dispatch(messagesActions.setFolders({ profileId: accountId, foldersToSet }));
    };
    setFolders(folders.map((folder) => ({ ...known.get(folder.id), ...folder })));
    dispatch(showInboxOfOnlyAccount());
    const counted = folders.map(async (folder) => ({
      ...folder,
      ...(await count({ accountId, folderId: folder.id, hideReports })),
    }));
    setFolders(await Promise.all(counted));
  };

/** The only account has no "Все входящие": its inbox is what the mail screen begins with. */
const showInboxOfOnlyAccount = (): AppThunk => (dispatch, getState) => {
  const { messages, mailAccounts } = getState();
  const [account, ...others] = mailAccounts.mailAccounts;
  const { selectedFolderId, selectedFolderSubtype, isFilterActive } = messages;
  const isElsewhere = selectedFolderId || selectedFolderSubtype !== FolderSubtype.allMail || isFilterActive;
  const inbox = account && groupFoldersForDisplay(messages.folders[account.id ?? 0]).inbox[0];
  if (others.length === 0 && inbox && !isElsewhere) dispatch(messagesActions.chooseFolder({ id: inbox.id }));
};

/** Other accounts are only shown where letters are moved to: one look is enough. */
const loadOtherFolders = (): AppThunk<Promise<unknown>> => (dispatch, getState) => {
  const { mailAccounts, messages } = getState();
  const unknown = mailAccounts.mailAccounts.flatMap(({ id = 0 }) =>
    id !== mailAccounts.choosedMailAccountId && !messages.folders[id]?.length ? [id] : [],
  );
  return Promise.all(
    unknown.map(async (profileId) =>
      dispatch(messagesActions.setFolders({ profileId, foldersToSet: await loadFolders(profileId) })),
    ),
  );
};

/** Reads folders and all counters anew. What cannot be read stays as it was, and the reason is told. */
export const refreshFolders = (): AppThunk<Promise<void>> => async (dispatch, getState) => {
  // Before anything is read: what changes meanwhile asks for the next time.
  dispatch(messagesActions.setNeedToRefreshFolders(false));
  const account = selectChosenAccount(getState());
  const hideReports = Boolean(account?.mailAccountCommonParams?.hideReports);
  const works: AppThunk<Promise<unknown>>[] = [
    refreshAllMail(hideReports),
    refreshSavedLetters(),
    loadOtherFolders(),
  ];
  if (account?.id) works.push(refreshOwnFolders(account.id, hideReports));
  if (account?.id && hideReports) works.push(refreshReports(account.id));
  const ends = await Promise.allSettled(works.map((work) => dispatch(work)));
  for (const end of ends) if (end.status === 'rejected') dispatch(tellFailure(MAIL_ROUTE, end.reason));
};
