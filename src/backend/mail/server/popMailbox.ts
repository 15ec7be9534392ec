import { waitAtMost } from '../../concurrency';

/** By account id. Resolves when the last caller of `lockPopMailbox` releases the mailbox. */
const taken = new Map<number, Promise<void>>();
/** How many callers wait for a mailbox, by account id. */
const waiting = new Map<number, number>();

/**
 * Locks the mailbox of a POP3 account, because most servers allow only one session at a time (RFC 1939, 8). Returns the function
 * that releases it.
 *
 * After `patienceMs`, the caller goes on without waiting for the previous session, which may hang. The server then decides
 * whether to accept another one.
 */
export async function lockPopMailbox(accountId: number, patienceMs?: number): Promise<() => void> {
  const before = taken.get(accountId);
  let leave = (): void => {};
  const left = new Promise<void>((resolve) => (leave = resolve));
  taken.set(accountId, left);
  waiting.set(accountId, (waiting.get(accountId) ?? 0) + 1);
  await (before && patienceMs ? waitAtMost(patienceMs, before) : before);
  waiting.set(accountId, waiting.get(accountId)! - 1);
  return leave;
}

/** Whether another session waits for the mailbox. A long sync then stops, and the next one continues where it was. */
export const isMailboxWanted = (accountId: number): boolean => (waiting.get(accountId) ?? 0) > 0;
