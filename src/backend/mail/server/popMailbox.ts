import { waitAtMost } from '../../concurrency';

/** Until when mailboxes are taken, by account. */
const taken = new Map<number, Promise<void>>();
/** How many wait for one. */
const waiting = new Map<number, number>();

/**
 * Has the sessions of a POP3 account wait for one another: most servers let only one into a mailbox (RFC 1939, 8), and the user
 * would hear that another program has it open. Gives what is to be called when the session has ended.
 *
 * Whoever is not to wait for a silent server, or for a long run, goes on after `patienceMs`: the server says whether it lets him in.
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

/** Runs that may take an hour make room then: the next one goes on where they were. */
export const isMailboxWanted = (accountId: number): boolean => (waiting.get(accountId) ?? 0) > 0;
