import { FolderFlag } from '../../../constants';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { MailSyncResult } from '../../../types/mailResults';
import { failure } from '../../failure';
import { dataBase } from '../../singletons';
import { ServerSessions } from '../server/ServerSessions';
import { withAccountSyncLock, journalText, logIn } from './accountRun';
import { fetchFolders } from './imap/fetchFolders';
import { fetchMailWithPop3, type AccountSyncResult } from './pop3/fetchMailWithPop3';
import { inboxOfPop3 } from './pop3/inboxOfPop3';
import { SyncProgress } from './notify/progress';
import { syncFolders } from './imap/syncFolders';

const ENOUGH_LETTERS = 5;

/**
 * Quickly fetches the newest `fetchLastCount` letters of each folder: only of the inbox if `fetchInbox` is set, or else of all
 * other folders. Later syncs fetch the rest.
 */
export function initialSynchronization(
  accountId: number,
  fetchInbox: boolean,
  fetchLastCount?: number,
): Promise<AccountSyncResult> {
  const account = dataBase.getMailAccount(accountId);
  return withAccountSyncLock(account, 'initial', async () => {
    const progress = new SyncProgress({
      syncType: 'Начальная',
      accountName: account.name ?? '',
      curFolder: 0,
      foldersTotal: 0,
    });
    // Show progress before the login, which may take long. Otherwise the mailbox would look empty until then.
    progress.tell({});
    const fetchLast = fetchLastCount || ENOUGH_LETTERS;
    const run = account.incomeProtocol === 'pop' ? firstOfPop3 : firstOfImap;
    const result = await run(account, { fetchInbox, fetchLast, progress }).finally(() =>
      progress.tell({ endOfSynchronization: true }),
    );
    if (!result.status) return { result };
    const title = 'Начальная синхронизация почтового аккаунта';
    return { result, logInfo: failure({ title, text: journalText(account, result) }) };
  });
}

interface FirstFetch {
  readonly fetchInbox: boolean;
  readonly fetchLast: number;
  readonly progress: SyncProgress;
}

async function firstOfImap(
  account: MailAccountProfile,
  { fetchInbox, ...task }: FirstFetch,
): Promise<MailSyncResult> {
  const sessions = new ServerSessions();
  try {
    const session = await sessions.of(account.id);
    await logIn(session, account);
    const isNew = dataBase.getMessagesFolders(account.id).length === 0;
    const errorMsgs = isNew ? (await syncFolders(session, account.id)).errorMsgs : [];
    const folders = dataBase
      .getMessagesFolders(account.id)
      .filter(({ flags }) => Boolean((flags ?? 0) & FolderFlag.FolderFlagInbox) === fetchInbox);
    // Leave out `recievedInfo`, the letters to announce to the user: these arrived before the account was added to this program.
    const { recievedInfo: _, ...result } = await fetchFolders({
      ...task,
      accountId: account.id,
      sessions,
      fastSync: true,
      folders,
      functionName: 'initialSynchronization',
    });
    return { ...result, suberrors: [...errorMsgs, ...result.suberrors] };
  } finally {
    await sessions.end();
  }
}

async function firstOfPop3(
  account: MailAccountProfile,
  { fetchLast, progress }: FirstFetch,
): Promise<MailSyncResult> {
  const { result, logInfo } = await fetchMailWithPop3(
    account,
    inboxOfPop3(account.id),
    true,
    progress.record,
    fetchLast,
  );
  const { recievedInfo: _, ...counts } = result;
  // `fetchMailWithPop3` returns the error that has ended the sync only in `logInfo`, not in `suberrors`.
  const failures = result.status || !logInfo ? [] : [logInfo];
  return { ...counts, suberrors: [...result.suberrors, ...failures] };
}
