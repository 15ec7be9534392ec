import type { Store } from '../Store';

/** Columns of `SyncMessage`, which holds the progress of each folder's sync. Columns that are not yet written are read as 0. */
type Column = 'uidValidity' | 'modSeq' | 'lastUid';

const OF_FOLDER = 'WHERE accountId = @accountId AND folderId = @folderId';

/** Read as text: a MODSEQ may be larger than a number can hold. */
function read(store: Store, accountId: number, folderId: number, column: Column): string {
  const query = `SELECT CAST(${column} AS TEXT) AS value FROM SyncMessage ${OF_FOLDER}`;
  const row = store.row<{ value: string | null }>(query, { accountId, folderId });
  return row?.value || '0';
}

interface NewValue {
  readonly column: Column;
  readonly value: number | bigint;
  /** SQL for the new value, if it depends on the stored one. */
  readonly expression?: string;
}

function write(
  store: Store,
  accountId: number,
  folderId: number,
  { column, value, expression }: NewValue,
): void {
  const values = { accountId, folderId, value };
  store.transaction(() => {
    const update = `UPDATE SyncMessage SET ${column} = ${expression ?? '@value'} ${OF_FOLDER}`;
    if (store.run(update, values).changes > 0) return;
    store.run(
      `INSERT INTO SyncMessage (accountId, folderId, ${column}) VALUES (@accountId, @folderId, @value)`,
      values,
    );
  });
}

export const messageGetUidValidity = (store: Store, accountId: number, folderId: number): number =>
  Number(read(store, accountId, folderId, 'uidValidity'));

export const messageSetUidValidity = (
  store: Store,
  accountId: number,
  folderId: number,
  uidValidity: number,
): void => write(store, accountId, folderId, { column: 'uidValidity', value: uidValidity });

export const messageGetModSeq = (store: Store, accountId: number, folderId: number): bigint =>
  BigInt(read(store, accountId, folderId, 'modSeq'));

/** Only logs a failure, as it does no harm: the next sync fetches more changes than needed. */
export function messageSetModSeq(
  store: Store,
  accountId: number,
  folderId: number,
  modSeq: number | bigint,
): void {
  try {
    write(store, accountId, folderId, { column: 'modSeq', value: modSeq });
  } catch (error) {
    console.error('messageSetModSeq:', error);
  }
}

export const messageGetLastUpdatedMessageId = (store: Store, accountId: number, folderId: number): number =>
  Number(read(store, accountId, folderId, 'lastUid'));

/** The last UID only grows: a smaller one would fetch old letters again. */
export const messageSetLastUpdatedMessageId = (
  store: Store,
  accountId: number,
  folderId: number,
  messageUid: number,
): void =>
  write(store, accountId, folderId, {
    column: 'lastUid',
    value: messageUid,
    expression: 'max(coalesce(CAST(lastUid AS INTEGER), 0), @value)',
  });
