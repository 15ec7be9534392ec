import type { MailServer } from '../../../../platform/mail/connection/MailServer';
import { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { POPSession } from '../../../../platform/mail/pop3/POPSession';
import { SMTPAsyncSession } from '../../../../platform/mail/smtp/SMTPAsyncSession';
import type { MailAccountProfile } from '../../../types/mailAccount';
import { dataBase } from '../../singletons';
import { trustedRoots } from '../../trustedRoots';

/** What an account tells of its incoming server; accounts that are not stored yet have no more. */
export type IncomingAccount = Pick<
  MailAccountProfile,
  'email' | 'login' | 'password' | 'imapServer' | 'imapPort' | 'imapConnectionType'
>;

type OutgoingAccount = Pick<
  MailAccountProfile,
  'email' | 'password' | 'smtpServer' | 'smtpPort' | 'smtpConnectionType'
>;

/** The label that the user has chosen; any text but these two stands for a connection without protection. */
export function connectionTypeFromString(label: string | null): MailServer['connectionType'] {
  if (label === 'SSL/TLS при обнаружении') return 'ConnectionTypeStartTLS';
  if (label === 'SSL/TLS принудительно') return 'ConnectionTypeTLS';
  return 'ConnectionTypeClear';
}

/** The options of this moment count for each session. */
const options = async () => ({
  checkCertificateEnabled: dataBase.checksMailServerCertificate(),
  strictZode: await dataBase.getGlobalOption('strictZodeForMail'),
  trustedRoots: trustedRoots(),
});

const incomingServer = async (account: IncomingAccount): Promise<MailServer> => ({
  hostname: account.imapServer ?? '',
  port: account.imapPort ?? 0,
  username: account.login || account.email || '',
  password: account.password ?? '',
  connectionType: connectionTypeFromString(account.imapConnectionType),
  ...(await options()),
});

/** None of these connects before its first command. Whoever starts a session also ends it. */
export const startImapSession = async (account: IncomingAccount): Promise<IMAPSession> =>
  new IMAPSession(await incomingServer(account));

export const startPopSession = async (account: IncomingAccount): Promise<POPSession> =>
  new POPSession(await incomingServer(account));

/** Senders log in with the address; `username` is for servers that refuse it. */
export const startSmtpSession = async (
  account: OutgoingAccount,
  username = account.email,
): Promise<SMTPAsyncSession> =>
  new SMTPAsyncSession({
    hostname: account.smtpServer ?? '',
    port: account.smtpPort ?? 0,
    username: username ?? '',
    password: account.password ?? '',
    connectionType: connectionTypeFromString(account.smtpConnectionType),
    ...(await options()),
  });
