import type { Store } from '../Store';

/** Prefix for the POP3 ids of an account's earlier servers. Ids contain no spaces (RFC 1939), so no server lists such an id. */
const FORMER = 'former ';

/** Whether the letter came from a server that the account had before. */
export const isOfFormerServer = (popUID: string): boolean => popUID.startsWith(FORMER);

/**
 * Marks the stored UIDs and POP3 ids of an account as outdated. Call this when the account gets another server, which may use the
 * same ones for other letters.
 */
export function retireUids(store: Store, accountId: number): void {
  store.run('UPDATE SyncMessage SET uidValidity = -1, modSeq = 0 WHERE accountId = ?', accountId);
  retirePopUids(store, accountId);
}

/** Marks the stored POP3 ids of an account as outdated, because its server uses them for other letters. */
export function retirePopUids(store: Store, accountId: number): void {
  for (const table of ['Preview', 'PopUidMovedAway'])
    store.run(
      `UPDATE ${table} SET popUID = ? || popUID WHERE accountId = ? AND popUID <> ''`,
      FORMER,
      accountId,
    );
}
