import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { withLoginError } from '../sessions/LoginError';
import { startImapSession, type IncomingAccount } from '../sessions/startSession';

/** Runs `work` in a separate session with the account's server, after the login. */
export async function inImapSession<T>(
  account: IncomingAccount,
  work: (session: IMAPSession) => Promise<T>,
): Promise<T> {
  const session = await startImapSession(account);
  try {
    await withLoginError(() => session.loginIfNeededAsync());
    return await work(session);
  } finally {
    await session.disconnectAsync();
  }
}
