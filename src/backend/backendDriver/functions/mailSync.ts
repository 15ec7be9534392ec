import type { ServiceResult } from '../../../types/errors';
import type { MailSyncResult } from '../../../types/mailResults';
import type { MailSyncFunctions, WorkerHandlers } from '../../../types/messages';
import { initialSynchronization } from '../../mail/sync/initialSynchronization';
import { journalResult } from '../../mail/sync/journalResult';
import { synchronizeAllMailAccounts } from '../../mail/sync/synchronizeAllMailAccounts';
import { resultOf } from '../../report';
import { dataBase } from '../../singletons';
import { sendMessageToRenderer } from '../workerMessages';

const service = 'Почта';

export const mailSyncFunctions: WorkerHandlers<MailSyncFunctions> = {
  syncMail: async () => {
    const operation = 'Получение новой почты для всех аккаунтов';
    const { data = [], errorMsgs = [] } = await resultOf({ service, operation }, () => {
      // Accounts that were left out take part again.
      dataBase.clearAllMailAccountsErrorCount();
      return synchronizeAllMailAccounts(true);
    });
    for (const outcome of data) {
      const failures = journalResult(outcome, operation);
      if (!outcome.result.status) errorMsgs.push(...failures);
    }
    return { result: { data: data.map(({ result }) => result), errorMsgs } };
  },

  mailInitialSync: async ({ accountId }) => {
    const account = dataBase.getMailAccounts().find(({ id }) => id === accountId);
    const name = account?.name ?? '';
    const inbox = await fetchFirst(accountId, name, true);
    const hasFailed = Boolean(account && (account.errorCount || !inbox.data));
    setTimeout(() => void fetchOtherFolders(accountId, name, hasFailed), OTHER_FOLDERS_AFTER_MS);
    return { result: account?.errorCount && !inbox.data ? { errorMsgs: [] } : inbox };
  },
};

const OTHER_FOLDERS_AFTER_MS = 2000;

/** Tells the window by itself; a failure only when none was told before. */
async function fetchOtherFolders(accountId: number, name: string, hasFailed: boolean): Promise<void> {
  const { data, errorMsgs } = await fetchFirst(accountId, name, false);
  sendMessageToRenderer('autoSyncMail', {
    data: data ? [data] : [],
    errorMsgs: hasFailed && !data ? [] : errorMsgs,
  });
}

const LETTERS_OF_INBOX = 20;
const LETTERS_OF_OTHERS = 5;

async function fetchFirst(
  accountId: number,
  name: string,
  isInbox: boolean,
): Promise<ServiceResult<MailSyncResult>> {
  const operation = `Первая синхронизация почтового аккаунта ${name}`;
  const title = `Ошибка синхронизации аккаунта ${name}`;
  const functionName = 'initialSynchronization';
  const { data, errorMsgs } = await resultOf({ service, operation, title, functionName }, () =>
    initialSynchronization(accountId, isInbox, isInbox ? LETTERS_OF_INBOX : LETTERS_OF_OTHERS),
  );
  if (!data) return { errorMsgs };
  const failures = journalResult(data, operation);
  return { data: data.result, ...(failures.length > 0 && { errorMsgs: failures }) };
}
