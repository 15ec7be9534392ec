import { isDeepStrictEqual } from 'node:util';
import { MailError } from '../../../../platform/mail/connection/MailError';
import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { waitAtMost } from '../../concurrency';

/**
 * How long `openSession` waits for a login before it returns the session anyway. The first command then waits for the login, with
 * its own timeout.
 */
const PATIENCE_MS = 3000;

export interface SessionUse {
  readonly session: IMAPSession;
  readonly leave: () => Promise<void>;
  /** Whether another operation uses the same connection. */
  readonly isShared?: () => boolean;
}

interface Open {
  readonly session: IMAPSession;
  /** Resolves to true if the server allows no further connection. */
  readonly isBusy: Promise<boolean>;
  users: number;
}

/** By account id. */
const open = new Map<number, Set<Open>>();

/**
 * Logs in to the server. Many servers allow only a few connections for an account: if `fresh` is refused for that reason, returns
 * a session that is already open. Other login errors are thrown by the first command.
 */
export async function openSession(accountId: number, fresh: IMAPSession): Promise<SessionUse> {
  const sessions = open.get(accountId) ?? new Set();
  open.set(accountId, sessions);
  const isBusy = fresh.loginIfNeededAsync().then(
    () => false,
    (error: unknown) => error instanceof MailError && error.failure === 'busy',
  );
  const own: Open = { session: fresh, isBusy, users: 1 };
  // Add the session before its login is complete: a parallel login may be refused first and then needs a session to share.
  sessions.add(own);
  const leave = async (one: Open) => {
    if (--one.users > 0) return;
    sessions.delete(one);
    await one.session.disconnectAsync();
  };
  const other = (await waitAtMost(PATIENCE_MS, isBusy)) ? await shareOne(sessions, fresh) : undefined;
  if (other) await leave(own);
  const one = other ?? own;
  return { session: one.session, leave: () => leave(one), isShared: () => one.users > 1 };
}

async function shareOne(sessions: ReadonlySet<Open>, { server }: IMAPSession): Promise<Open | undefined> {
  for (const one of [...sessions]) {
    const isLetIn = (await waitAtMost(PATIENCE_MS, one.isBusy)) === false;
    if (!isLetIn || one.session.isOver || !isDeepStrictEqual(one.session.server, server)) continue;
    one.users++;
    return one;
  }
  return undefined;
}
