import { isDeepStrictEqual } from 'node:util';
import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { waitAtMost } from '../../concurrency';
import { openSession, type SessionUse } from './openSessions';

const KEPT_MS = 3 * 60_000;
/** A connection on which nothing is said breaks off. */
const SIGN_OF_LIFE_MS = 20_000;
/** One that has died in silence, as when the computer slept or a firewall cut it, is not waited for. */
const PATIENCE_MS = 3000;

interface Kept extends SessionUse {
  users: number;
  timer?: NodeJS.Timeout;
}

const kept = new Map<number, Kept>();
const turns = new Map<number, Promise<unknown>>();

/**
 * The session that all the user does with an account shares: logging in takes long, and services allow only a few connections.
 * It stays for some minutes after its last use. `fresh` has not connected yet, and takes its place when there is none, or when
 * the account has other settings by now.
 */
export function acquireSharedSession(accountId: number, fresh: IMAPSession): Promise<SessionUse> {
  const turn = (turns.get(accountId) ?? Promise.resolve()).then(async () => {
    const one = await take(accountId, fresh);
    return { session: one.session, leave: () => leave(accountId, one) };
  });
  turns.set(accountId, turn);
  return turn;
}

async function take(accountId: number, fresh: IMAPSession): Promise<Kept> {
  const old = kept.get(accountId);
  if (old) {
    const wasIdle = old.users++ === 0;
    clearInterval(old.timer);
    const isRight = !old.session.isOver && isDeepStrictEqual(old.session.server, fresh.server);
    // What the user did before may be waiting for a dead one by now. Only a login may take its time.
    const isLoggingIn = !wasIdle && old.session.isDisconnected;
    if (isRight && (isLoggingIn || (await answers(old.session)))) {
      // What the idle session knew of folders may be older than what the store knows by now. A synchronisation that works over
      // it must go on hearing of new numbers.
      if (wasIdle && !old.isShared?.()) old.session.forgetFolders();
      return old;
    }
    kept.delete(accountId);
    void leave(accountId, old);
  }
  const one = { ...(await openSession(accountId, fresh)), users: 1 };
  kept.set(accountId, one);
  return one;
}

const answers = (session: IMAPSession): Promise<boolean | undefined> =>
  waitAtMost(
    PATIENCE_MS,
    session.noop().then(
      () => true,
      () => false,
    ),
  );

async function leave(accountId: number, one: Kept): Promise<void> {
  if (--one.users > 0) return;
  const { session } = one;
  const end = () => {
    clearInterval(one.timer);
    if (kept.get(accountId) === one) kept.delete(accountId);
    return one.leave();
  };
  if (session.isOver || kept.get(accountId) !== one) return end();
  const last = Date.now() + KEPT_MS;
  one.timer = setInterval(() => {
    if (session.isOver || Date.now() > last) void end();
    else session.noop().catch(() => {});
  }, SIGN_OF_LIFE_MS).unref();
}
