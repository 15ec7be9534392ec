import { isDeepStrictEqual } from 'node:util';
import { MailError } from '../../../../platform/mail/connection/MailError';
import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { atMostFor } from '../../sideBySide';

/** A server that says nothing keeps nobody waiting here: whoever gives the first command knows how long he waits for it. */
const PATIENCE_MS = 3000;

export interface SessionUse {
  readonly session: IMAPSession;
  readonly leave: () => Promise<void>;
}

interface Open {
  readonly session: IMAPSession;
  users: number;
}

/** By account. */
const open = new Map<number, Set<Open>>();

/**
 * Logs a session in. Many servers allow an account only a few connections at a time, and phones have some of them: whoever gets
 * none shares one that the program has already, which ends with its last user. What else is wrong the first command tells.
 */
export async function useOpen(accountId: number, fresh: IMAPSession): Promise<SessionUse> {
  const sessions = open.get(accountId) ?? new Set();
  open.set(accountId, sessions);
  const login = fresh.loginIfNeededAsync().then(
    () => false,
    (error: unknown) => error instanceof MailError && error.failure === 'busy',
  );
  const isBusy = await atMostFor(PATIENCE_MS, login);
  const isShared = ({ session }: Open) =>
    isBusy && !session.isOver && isDeepStrictEqual(session.server, fresh.server);
  const one = [...sessions].find(isShared) ?? { session: fresh, users: 0 };
  one.users++;
  sessions.add(one);
  const leave = async () => {
    if (--one.users > 0) return;
    sessions.delete(one);
    await one.session.disconnectAsync();
  };
  return { session: one.session, leave };
}
