import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { loggingIn } from '../sessions/LoginError';
import { startImapSession, type IncomingAccount } from '../sessions/startSession';

/** Works in a session of its own with the account's server, once that has let the account in. */
export async function inImapSession<T>(
  account: IncomingAccount,
  work: (session: IMAPSession) => Promise<T>,
): Promise<T> {
  const session = await startImapSession(account);
  try {
    await loggingIn(() => session.loginIfNeededAsync());
    return await work(session);
  } finally {
    await session.disconnectAsync();
  }
}
