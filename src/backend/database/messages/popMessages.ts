import type { PreviewRow, StoredPreview } from '../../../types/messagePreview';
import { hasRow } from '../statements';
import type { Store } from '../Store';
import { asStored } from '../storedPreview';

/** The ids of POP3 letters are unique within one mailbox only, so each question names the account. */
const findRow = (store: Store, popUID: string, accountId: number): PreviewRow | undefined =>
  store.row<PreviewRow>(
    'SELECT * FROM Preview WHERE accountId = ? AND popUID = ? ORDER BY id LIMIT 1',
    accountId,
    popUID,
  );

/** Whether the letter came already, also when it was moved to another account since. */
export const checkMessageByPopUID = (store: Store, popUID: string, accountId: number): boolean =>
  hasRow(
    store,
    `SELECT 1 FROM Preview WHERE accountId = @accountId AND popUID = @popUID
     UNION ALL SELECT 1 FROM PopUidMovedAway WHERE accountId = @accountId AND popUID = @popUID LIMIT 1`,
    { accountId, popUID },
  );

export function findMessageByPopUID(
  store: Store,
  popUID: string,
  accountId: number,
): StoredPreview | undefined {
  const row = findRow(store, popUID, accountId);
  return row && asStored(store, row);
}

export function getMessageDateByPopUID(store: Store, popUID: string, accountId: number): Date | undefined {
  const date = findRow(store, popUID, accountId)?.date;
  return date ? new Date(date) : undefined;
}

/** The account's letters that its server may remove by no longer listing them: those that it has listed. */
export const getPOP3MessageUIDs = (store: Store, accountId: number): Pick<PreviewRow, 'id' | 'popUID'>[] =>
  store.rows(
    `SELECT id, popUID FROM Preview WHERE accountId = ? AND popUID <> '' AND localMessage <> 1 ORDER BY id`,
    accountId,
  );
