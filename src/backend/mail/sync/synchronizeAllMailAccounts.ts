import type { MailAccountProfile } from '../../../types/mailAccount';
import type { SyncStatInfo } from '../../../types/syncProgress';
import { cleanEmptyAttachmentsFolders, cleanEmptyMessagesFolders } from '../../database/messageFiles';
import { asErrorMsg } from '../../failure';
import { dataBase } from '../../singletons';
import { NOTHING, type LoginRejection } from './accountRun';
import { fetchMailWithImapForAllFolders } from './fetchMailWithImapForAllFolders';
import { fetchMailWithPop3, type AccountSyncResult } from './fetchMailWithPop3';
import { inboxOfPop3 } from './inboxOfPop3';
import { sendSyncStatinfo } from './progress';

/** Brings all accounts up to date, one after another. What fails in one does not keep the others from it. */
export async function synchronizeAllMailAccounts(fastSync: boolean): Promise<AccountSyncResult[]> {
  const accounts = dataBase.getActiveMailAccounts();
  const pass: SyncStatInfo = {
    syncType: fastSync ? 'Быстрая' : 'Полная',
    curAccount: 0,
    accountsTotal: accounts.length,
    curFolder: 0,
    foldersTotal: 0,
  };
  sendSyncStatinfo(pass);
  const results: AccountSyncResult[] = [];
  for (const [index, account] of accounts.entries()) {
    const progress = { ...pass, curAccount: index + 1, accountName: account.name ?? '' };
    try {
      const result = await synchronize(account, fastSync, progress);
      if (result) results.push(result);
    } catch (error) {
      results.push(failedResult(account, error));
    }
  }
  sendSyncStatinfo({ ...pass, curAccount: accounts.length, endOfSynchronization: true });
  void cleanEmptyAttachmentsFolders();
  void cleanEmptyMessagesFolders();
  return results;
}

function synchronize(
  account: MailAccountProfile,
  fastSync: boolean,
  progress: SyncStatInfo,
): Promise<AccountSyncResult> | undefined {
  switch (account.incomeProtocol || 'imap') {
    case 'imap':
      return fetchMailWithImapForAllFolders(account.id, fastSync, progress);
    case 'pop':
      return fetchMailWithPop3(account, inboxOfPop3(account.id), fastSync, progress);
    default:
      return undefined;
  }
}

function failedResult(
  { id, name, email, errorCount }: MailAccountProfile,
  error: unknown,
): AccountSyncResult {
  const title = `Ошибка синхронизации почтового аккаунта ${name}`;
  const record = asErrorMsg(error, '', { title });
  const text = `${title} (email: ${email}, id: ${id}) ${record.text ?? ''}`;
  const connErrorsCount = (error as Partial<LoginRejection>).errorCount || (errorCount ?? 0) + 1;
  return {
    result: {
      ...NOTHING,
      status: false,
      suberrors: [{ ...record, text }],
      profileChanges: { accountId: id, folderChanges: [], connErrorsCount },
    },
  };
}
