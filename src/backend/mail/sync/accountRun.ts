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

/** Runs a synchronisation of the account, unless another one keeps it out. */
export async function withAccountSyncLock(
  { id, email }: MailAccountProfile,
  type: SyncType,
  run: () => Promise<AccountSyncResult>,
): Promise<AccountSyncResult> {
  if (syncFlags.getSyncFlag(id, type)) {
    const title = 'Синхронизация почтового аккаунта';
    const text = `Fetch from email ${email} not performed. Another thread as already synchronizing this account`;
    return { result: NOTHING, logInfo: failure({ title, text }) };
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

export const NOTHING: MailSyncResult = {
  status: true,
  messagesRecieved: 0,
  messagesChanged: 0,
  messagesRemoved: 0,
  suberrors: [],
};

/** False from the moment on which the account is being removed, or has another server, also in the middle of a run. */
export const isServedBy = ({ server }: Pick<IMAPSession, 'server'>, accountId: number): boolean =>
  dataBase
    .getMailAccounts()
    .some(({ id, imapServer }) => id === accountId && (imapServer ?? '') === server.hostname);

/** Nobody wants to hear what becomes of an account that has been removed. */
export const isRemoved = (accountId: number): boolean =>
  dataBase.getMailAccounts().every(({ id }) => id !== accountId);

/** What an account's run is rejected with when its server does not let it in. */
export interface LoginRejection extends ErrorMsg {
  /** How often in a row. */
  readonly errorCount: number;
}

/** The status of a broken connection. */
export const CONNECTION_FAILED = 1;
/** The status of a refused name or password. */
export const WRONG_LOGIN = 5;

/** Logs in. */
export async function logIn(session: IMAPSession, { id }: MailAccountProfile): Promise<void> {
  const login = await sessionLoginIfNeeded(session);
  if (login.status !== 0) throw countFailure(id, login);
}

/** By the status of a failure. */
const ADVICE: Readonly<Record<number, string>> = {
  [WRONG_LOGIN]: 'Проверьте параметры учетных данных.',
  [CONNECTION_FAILED]: 'Проверьте параметры подключения или соединение с интернетом.',
};

/** Failures are counted in the account; those of the connection never so often that it is left out. */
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

/** What the journal is told of a run that has come to its end. */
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
