/*
 * Worker functions that fetch mail on request: one for all accounts, one for an account's first
 * synchronization. The full run shows letters through `autoSyncMail` messages as accounts finish,
 * then returns all results together. The first synchronization answers with the inbox alone and
 * fetches the other folders later, so their result also arrives as a message.
 */
import { SECTION } from '../../../constants/sections';
import type { ServiceResult } from '../../../types/errors';
import type { MailSyncResult } from '../../../types/mailResults';
import type { MailSyncFunctions, WorkerHandlers } from '../../../types/messages';
import { initialSynchronization } from '../../mail/sync/initialSynchronization';
import { synchronizeAndReport } from '../../mail/sync/MailAutoSynchronizer';
import { isRemoved } from '../../mail/sync/accountRun';
import type { AccountSyncResult } from '../../mail/sync/pop3/fetchMailWithPop3';
import { journalResult } from '../../mail/sync/notify/journalResult';
import { synchronizeAllMailAccounts } from '../../mail/sync/synchronizeAllMailAccounts';
import { resultOf } from '../../report';
import { dataBase } from '../../singletons';
import { sendMessageToRenderer } from '../../channel/workerMessages';

const service = SECTION.mail;

export const mailSyncFunctions: WorkerHandlers<MailSyncFunctions> = {
  syncMail: async () => {
    const operation = 'Получение новой почты для всех аккаунтов';
    // The defaults let the loop and the answer below work even if the whole run failed and gave no
    // data.
    const { data = [], errorMsgs = [] } = await resultOf({ service, operation }, () => {
      // Include accounts that were skipped after repeated errors.
      dataBase.clearAllMailAccountsErrorCount();
      return synchronizeAllMailAccounts(true, showLetters);
    });
    for (const outcome of data) {
      const failures = journalResult(outcome, operation);
      // `journalResult` is called for each outcome, but only failed accounts add their errors to
      // the answer.
      if (!outcome.result.status) errorMsgs.push(...failures);
    }
    return { result: { data: data.map(({ result }) => result), errorMsgs } };
  },

  mailInitialSync: async ({ accountId }) => {
    const account = dataBase.getMailAccounts().find(({ id }) => id === accountId);
    const name = account?.name ?? '';
    const isFailing = Boolean(account?.errorCount);
    const inbox = await fetchFirst({ accountId, name, isInbox: true, isFailing });
    // If the inbox fails now, the second fetch counts as failing too. For example, with an
    // `errorCount` of 0 and a failed inbox, the user gets the error once, not again two seconds
    // later.
    const others = {
      accountId,
      name,
      isInbox: false,
      isFailing: isFailing || Boolean(account && !inbox.data?.status),
    };
    // Not awaited, so the inbox is returned without waiting for the other folders.
    setTimeout(() => void fetchOtherFolders(others), OTHER_FOLDERS_AFTER_MS);
    return { result: inbox };
  },
};

/**
 * Shows the new letters of an account while other accounts are still syncing. Leaves out failed accounts, because `syncMail`
 * returns their errors.
 */
const showLetters = ({ result: { recievedInfo: _, ...result } }: AccountSyncResult): void => {
  if (result.status) sendMessageToRenderer('autoSyncMail', { data: [result] });
};

interface FirstFetch {
  readonly accountId: number;
  readonly name: string;
  readonly isInbox: boolean;
  /** The user already knows that the account is unreachable, so errors are not shown again. */
  readonly isFailing: boolean;
}

const OTHER_FOLDERS_AFTER_MS = 2000;

async function fetchOtherFolders(fetch: FirstFetch): Promise<void> {
  // The account may have been removed during the delay.
  if (isRemoved(fetch.accountId)) return;
  const { data, errorMsgs } = await fetchFirst(fetch);
  sendMessageToRenderer('autoSyncMail', { data: data ? [data] : [], errorMsgs });
  // Fetch older letters now, because the next periodic sync may be minutes away.
  if (data?.status) await synchronizeAndReport(fetch.accountId, false);
}

const LETTERS_OF_INBOX = 20;
const LETTERS_OF_OTHERS = 5;

async function fetchFirst({
  accountId,
  name,
  isInbox,
  isFailing,
}: FirstFetch): Promise<ServiceResult<MailSyncResult>> {
  const operation = `Первая синхронизация почтового аккаунта ${name}`;
  const title = `Ошибка синхронизации аккаунта ${name}`;
  const functionName = 'initialSynchronization';
  const { data: outcome, errorMsgs } = await resultOf({ service, operation, title, functionName }, () =>
    initialSynchronization(accountId, isInbox, isInbox ? LETTERS_OF_INBOX : LETTERS_OF_OTHERS),
  );
  // The account may also be removed while its letters are being fetched. Neither its data nor its
  // errors matter then.
  if (isRemoved(accountId)) return { errorMsgs: [] };
  const data = outcome?.result;
  const failures = outcome ? journalResult(outcome, operation) : errorMsgs;
  // Errors are held back only if the account was failing before and has failed again. If it has
  // recovered, its `failures` are returned even with `isFailing` set.
  return { data, errorMsgs: isFailing && !data?.status ? [] : failures };
}
