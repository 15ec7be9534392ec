import type { Store } from '../Store';

/** Ids of POP3 servers hold no blanks (RFC 1939): what begins so is never listed, and belongs to no other letter. */
const FORMER = 'former ';

/** Whether the letter came from a server that the account had before. */
export const isOfFormerServer = (popUID: string): boolean => popUID.startsWith(FORMER);

/** To be called when an account gets another server: that numbers its letters anew, and may use the same numbers. */
export function leaveServer(store: Store, accountId: number): void {
  store.run('UPDATE SyncMessage SET uidValidity = -1, modSeq = 0 WHERE accountId = ?', accountId);
  for (const table of ['Preview', 'PopUidMovedAway'])
    store.run(
      `UPDATE ${table} SET popUID = ? || popUID WHERE accountId = ? AND popUID <> ''`,
      FORMER,
      accountId,
    );
}
