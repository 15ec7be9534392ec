import type { MailServer } from '../../../../platform/mail/connection/MailServer';
import { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { POPSession } from '../../../../platform/mail/pop3/POPSession';
import { SMTPAsyncSession } from '../../../../platform/mail/smtp/SMTPAsyncSession';
import type { MailAccountProfile } from '../../../types/mailAccount';
import { dataBase } from '../../singletons';
import { trustedRoots } from '../../trustedRoots';

/** The properties needed for a connection to the incoming server. Accounts that are not stored yet have them, too. */
export type IncomingAccount = Pick<
  MailAccountProfile,
  'email' | 'login' | 'password' | 'imapServer' | 'imapPort' | 'imapConnectionType'
>;

type OutgoingAccount = Pick<
  MailAccountProfile,
  'email' | 'password' | 'smtpServer' | 'smtpPort' | 'smtpConnectionType'
>;

/** Converts the label that the user has chosen. Any other text means an unencrypted connection. */
export function connectionTypeFromString(label: string | null): MailServer['connectionType'] {
  if (label === 'SSL/TLS при обнаружении') return 'ConnectionTypeStartTLS';
  if (label === 'SSL/TLS принудительно') return 'ConnectionTypeTLS';
  return 'ConnectionTypeClear';
}

/** Read again for each session, because the user may change these options. */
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

/** Returns a session that is not connected yet, like the functions below. The caller must disconnect it in the end. */
export const startImapSession = async (account: IncomingAccount): Promise<IMAPSession> =>
  new IMAPSession(await incomingServer(account));

export const startPopSession = async (account: IncomingAccount): Promise<POPSession> =>
  new POPSession(await incomingServer(account));

/** The session will log in with the e-mail address. Pass `username` only if the server refuses that. */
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
