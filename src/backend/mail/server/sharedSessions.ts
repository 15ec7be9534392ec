import { isDeepStrictEqual } from 'node:util';
import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { waitAtMost } from '../../concurrency';
import { openSession, type SessionUse } from './openSessions';

const KEPT_MS = 3 * 60_000;
/** Interval of NOOP commands, which keep the server from closing an idle connection. */
const SIGN_OF_LIFE_MS = 20_000;
/** How long to wait for the answer to a NOOP. The connection may have died unnoticed, for example while the computer slept. */
const PATIENCE_MS = 3000;

interface Kept extends SessionUse {
  users: number;
  timer?: NodeJS.Timeout;
}

const kept = new Map<number, Kept>();
const turns = new Map<number, Promise<unknown>>();

/**
 * Returns the session that all actions of the user on an account share. It stays open for some minutes after its last use.
 * `fresh` is a new session that is not connected yet. It is used only if no shared one works, or if the account's settings have
 * changed.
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
    // A session in use may be dead too, so test it as well, except during its login, which may take long.
    const isLoggingIn = !wasIdle && old.session.isDisconnected;
    if (isRight && (isLoggingIn || (await answers(old.session)))) {
      // While the session was idle, folders may have got a new UIDVALIDITY. Forget the old ones, so that each folder is opened
      // again. But if a sync uses the same connection, keep them, because the sync needs them to notice a change.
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
