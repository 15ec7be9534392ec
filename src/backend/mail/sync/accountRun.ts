import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { MailSyncResult } from '../../../types/mailResults';
import { failure } from '../../failure';
import { dataBase } from '../../singletons';
import { mailCodeToDescription, sessionLoginIfNeeded, type SessionLoginResult } from '../sessions/statuses';
import type { AccountSyncResult } from './pop3/fetchMailWithPop3';
import { syncFlags, type SyncType } from './SyncFlagHolder';
import { cancelFolderRefresh } from './notify/folderRefresh';

/** Runs a sync of the account, unless a running one blocks it. */
export async function withAccountSyncLock(
  { id, email }: MailAccountProfile,
  type: SyncType,
  run: () => Promise<AccountSyncResult>,
): Promise<AccountSyncResult> {
  if (syncFlags.getSyncFlag(id, type)) {
    const title = 'Синхронизация почтового аккаунта';
    const text = `Fetch from email ${email} not performed. Another thread as already synchronizing this account`;
    return { result: EMPTY_SYNC_RESULT, logInfo: failure({ title, text }) };
  }
  syncFlags.setSyncFlag(id, true, type);
  try {
    const outcome = await run();
    cancelFolderRefresh(outcome.result.profileChanges);
    return outcome;
  } finally {
    syncFlags.setSyncFlag(id, false, type);
  }
}

export const EMPTY_SYNC_RESULT: MailSyncResult = {
  status: true,
  messagesRecieved: 0,
  messagesChanged: 0,
  messagesRemoved: 0,
  suberrors: [],
};

/** False once the account is deleted or has another server. Long syncs check this again and again. */
export const hasSameServer = ({ server }: Pick<IMAPSession, 'server'>, accountId: number): boolean =>
  dataBase
    .getMailAccounts()
    .some(({ id, imapServer }) => id === accountId && (imapServer ?? '') === server.hostname);

/** Whether the account is deleted. Callers then report nothing about it. */
export const isRemoved = (accountId: number): boolean =>
  dataBase.getMailAccounts().every(({ id }) => id !== accountId);

/** The error of a sync that could not log in or lost its connection. */
export interface LoginRejection extends ErrorMsg {
  /** The account's error count after this error. `countFailure` limits it. */
  readonly errorCount: number;
}

/** Values of `SessionLoginResult.status`: the connection is broken, or the user name or password is wrong. */
export const CONNECTION_FAILED = 1;
export const WRONG_LOGIN = 5;

export async function logIn(session: IMAPSession, { id }: MailAccountProfile): Promise<void> {
  const login = await sessionLoginIfNeeded(session);
  if (login.status !== 0) throw countFailure(id, login);
}

/** Advice for the user, by status. */
const ADVICE: Readonly<Record<number, string>> = {
  [WRONG_LOGIN]: 'Проверьте параметры учетных данных.',
  [CONNECTION_FAILED]: 'Проверьте параметры подключения или соединение с интернетом.',
};

/**
 * Counts an error of the account. After 3 errors in a row, syncs skip the account. Errors other than a wrong login count only up
 * to 2, so that they alone never disable an account.
 */
export function countFailure(
  id: number,
  { status, title: meaning = mailCodeToDescription(status), reason = '', isPassing }: SessionLoginResult,
): LoginRejection {
  const { email } = dataBase.getMailAccount(id);
  const count = dataBase.getMailAccount(id).errorCount ?? 0;
  const isCounted = count < 2 || status === WRONG_LOGIN;
  const advice = isPassing ? undefined : ADVICE[status];
  const title = `${meaning} <${email}>${advice ? `\r\n${advice}` : ''}`;
  return {
    ...failure({
      title,
      text: `fetchMailWithImapForAllFolders: ${reason}: ${meaning}. Code: ${status}`,
    }),
    errorCount: isCounted ? dataBase.incrementMailAccountErrorCount(id) : count,
  };
}

export function journalText(account: MailAccountProfile, result: MailSyncResult): string {
  const protocol = account.incomeProtocol === 'pop' ? 'POP' : 'IMAP';
  return [
    `Fetch from email: ${account.login || account.email}`,
    `${protocol} Server: ${account.imapServer}:${account.imapPort}`,
    `SSL/TLS: ${account.imapConnectionType}`,
    `Recieved: ${result.messagesRecieved}`,
    `Removed: ${result.messagesRemoved}`,
    `Changed: ${result.messagesChanged}`,
  ].join(',\t ');
}
