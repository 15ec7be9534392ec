import { isDeepStrictEqual } from 'node:util';
import { MailError } from '../../../../platform/mail/connection/MailError';
import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { waitAtMost } from '../../concurrency';

/** A server that says nothing keeps nobody waiting here: whoever gives the first command knows how long he waits for it. */
const PATIENCE_MS = 3000;

export interface SessionUse {
  readonly session: IMAPSession;
  readonly leave: () => Promise<void>;
  /** Whether somebody else works over the same connection. */
  readonly isShared?: () => boolean;
}

interface Open {
  readonly session: IMAPSession;
  /** Whether the server allows no further connection; known once it has answered. */
  readonly isBusy: Promise<boolean>;
  users: number;
}

/** By account. */
const open = new Map<number, Set<Open>>();

/**
 * Logs a session in. Many servers allow an account only a few connections at a time, and phones have some of them: whoever gets
 * none shares one that the program has already, which ends with its last user. What else is wrong the first command tells.
 */
export async function openSession(accountId: number, fresh: IMAPSession): Promise<SessionUse> {
  const sessions = open.get(accountId) ?? new Set();
  open.set(accountId, sessions);
  const isBusy = fresh.loginIfNeededAsync().then(
    () => false,
    (error: unknown) => error instanceof MailError && error.failure === 'busy',
  );
  const own: Open = { session: fresh, isBusy, users: 1 };
  // From the beginning: who comes meanwhile may be refused before this one is let in.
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
