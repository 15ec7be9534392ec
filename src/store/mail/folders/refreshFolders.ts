import { FolderFlag, FolderSubtype } from '../../../constants/mailFlags';
import { isServiceFolder, translateFolderNameToRu } from '../../../shared/mail/mailFolders';
import { groupFoldersForDisplay } from '../../../shared/mail/mailFolderGroups';
import { reloadUntilStable } from '../../reloadUntilStable';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { selectAccount, selectAreReportsApart } from '../accounts/mailAccountsSlice';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE, type MailFolderEntry } from '../messagesState';

async function loadFolders(accountId: number): Promise<MailFolderEntry[]> {
  const folders = await invokeBackend('getAllMailFolders', accountId);
  return folders
    .filter(
      ({ name, flags }) => !isServiceFolder(name ?? '') || !((flags ?? 0) & FolderFlag.FolderFlagNoSelect),
    )
    .map((folder) => ({
      ...folder,
      decodedName: translateFolderNameToRu(folder.decodedName ?? folder.name ?? ''),
    }));
}

export const refreshMailCounters = reloadUntilStable(
  ({ mailAccounts, messages }) => [
    mailAccounts.choosedMailAccountId,
    messages.folders,
    messages.virtualFolders,
  ],
  async (state) => {
    const accountId = state.mailAccounts.choosedMailAccountId;
    const hideReports = selectAreReportsApart(state);
    return { accountId, counts: await invokeBackend('getMailCounts', { accountId, hideReports }) };
  },
  (found) => (dispatch, getState) => {
    // While letters are being moved or deleted, the database still counts them. The end of that action reloads the counters.
    if (getState().messages.removalsUnderWay === 0) dispatch(messagesActions.setCounts(found));
  },
);

/** Shows the folders at once; `refreshMailCounters` adds their counters. */
const refreshFoldersOf =
  (profileId: number): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const foldersToSet = await loadFolders(profileId);
    // The account may have been removed while its folders were loading.
    if (!selectAccount(getState(), profileId)) return;
    dispatch(messagesActions.setFolders({ profileId, foldersToSet }));
    dispatch(showInboxOfOnlyAccount());
  };

/** With a single account there is no list "Все входящие", so the mail screen starts with the inbox. */
const showInboxOfOnlyAccount = (): AppThunk => (dispatch, getState) => {
  const { messages, mailAccounts } = getState();
  const [account, ...others] = mailAccounts.mailAccounts;
  const { selectedFolderId, selectedFolderSubtype, isFilterActive } = messages;
  const isElsewhere = selectedFolderId || selectedFolderSubtype !== FolderSubtype.allMail || isFilterActive;
  const inbox = account && groupFoldersForDisplay(messages.folders[account.id ?? 0]).inbox[0];
  if (others.length === 0 && inbox && !isElsewhere) dispatch(messagesActions.chooseFolder({ id: inbox.id }));
};

/**
 * Reloads the folders of all accounts, since letters can be moved to any of them, and the counters of the chosen account. What
 * cannot be loaded stays as it was, and a notice gives the reason.
 */
export const refreshFolders = (): AppThunk<Promise<void>> => async (dispatch, getState) => {
  // Reset the flag before loading, so that a change during the load triggers the next one.
  dispatch(messagesActions.setNeedToRefreshFolders(false));
  const accounts = getState().mailAccounts.mailAccounts;
  const ends = await Promise.allSettled(accounts.map(({ id = 0 }) => dispatch(refreshFoldersOf(id))));
  ends.push(...(await Promise.allSettled([dispatch(refreshMailCounters())])));
  for (const end of ends) if (end.status === 'rejected') dispatch(notifyFailure(MAIL_ROUTE, end.reason));
};
