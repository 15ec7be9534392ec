import { groupByKey } from '../../../shared/lists';
import type { PreviewRow } from '../../../types/messagePreview';
import { hasRow, IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';
import { setMessageIsLocal } from './changeFlags';

/** Whether the letter was fetched before, even if it is deleted or moved to another account. */
export const checkMessageByPopUID = (store: Store, popUID: string, accountId: number): boolean =>
  hasRow(
    store,
    `SELECT 1 FROM Preview WHERE accountId = @accountId AND popUID = @popUID
     UNION ALL SELECT 1 FROM PopUidMovedAway WHERE accountId = @accountId AND popUID = @popUID LIMIT 1`,
    { accountId, popUID },
  );

/** The Message-IDs of letters that were fetched with this id. */
export const getMessageIdsByPopUid = (store: Store, popUID: string, accountId: number): string[] =>
  store
    .rows<{ messageId: string }>(
      `SELECT messageId FROM Preview WHERE accountId = @accountId AND popUID = @popUID AND messageId <> ''
       UNION ALL SELECT messageId FROM PopUidMovedAway
       WHERE accountId = @accountId AND popUID = @popUID AND messageId <> ''`,
      { accountId, popUID },
    )
    .map(({ messageId }) => messageId);

/**
 * Call this before letters are deleted permanently or moved to another account. Otherwise they are fetched again if their server
 * still lists them.
 */
export const rememberPopUids = (store: Store, previewIds: readonly number[]): void =>
  void store.run(
    `INSERT INTO PopUidMovedAway (accountId, popUID, messageId, date)
     SELECT accountId, popUID, messageId, date FROM Preview
     WHERE id ${IN_JSON_LIST} AND popUID <> '' AND accountId IN (SELECT id FROM MailAccount)`,
    JSON.stringify(previewIds),
  );

/** A letter that a POP3 server lists. */
export interface ListedLetter {
  readonly popUID: string;
  readonly messageId: string;
  readonly date: string;
}

/**
 * Stores the new POP3 ids of known letters, which a server assigns when its mailbox is moved or restored. The letters are found
 * by Message-ID and date. Includes deleted and moved letters, or else they would be fetched again.
 */
export function setNewPopUids(store: Store, accountId: number, listed: readonly ListedLetter[]): void {
  const nameOf = ({ messageId, date }: Omit<ListedLetter, 'popUID'>) => `${messageId} ${date}`;
  store.transaction(() => {
    const letters = ['Preview', 'PopUidMovedAway'].flatMap((table) =>
      store
        .rows<Omit<ListedLetter, 'popUID'> & { readonly rowid: number }>(
          `SELECT rowid AS rowid, messageId, date FROM ${table} WHERE accountId = ? AND popUID <> ''`,
          accountId,
        )
        .map((row) => ({ ...row, table })),
    );
    const byName = groupByKey(letters, nameOf);
    for (const letter of listed) {
      const known = byName.get(nameOf(letter))?.shift();
      if (known)
        store.run(`UPDATE ${known.table} SET popUID = ? WHERE rowid = ?`, letter.popUID, known.rowid);
    }
  });
}

/**
 * Marks letters as stored only on this device, because their server no longer has them. If the server lists them again, they are
 * neither fetched again nor deleted there.
 */
export const keepOnlyCopies = (store: Store, previewIds: readonly number[]): void =>
  store.transaction(() => {
    rememberPopUids(store, previewIds);
    store.run(`UPDATE Preview SET popUID = NULL WHERE id ${IN_JSON_LIST}`, JSON.stringify(previewIds));
    previewIds.forEach((id) => setMessageIsLocal(store, id, true));
  });

/** SQL condition: `keepOnlyCopies` has kept `letter`, and `moved` has its former id. */
const IS_ONLY_COPY = `letter.accountId = moved.accountId AND letter.messageId = moved.messageId
  AND letter.date = moved.date AND letter.localMessage = 1`;

/** Whether the account has letters that were kept by `keepOnlyCopies`. */
export const hasOnlyCopies = (store: Store, accountId: number): boolean =>
  hasRow(
    store,
    `SELECT 1 FROM PopUidMovedAway AS moved CROSS JOIN Preview AS letter ON ${IS_ONLY_COPY}
     WHERE moved.accountId = ? LIMIT 1`,
    accountId,
  );

/**
 * Returns whether `keepOnlyCopies` has kept this letter, which its server lists again under another id. If so, stores the new id,
 * so that the letter is not fetched again.
 */
export function rememberIfOnlyCopy(store: Store, accountId: number, letter: ListedLetter): boolean {
  const values = { accountId, ...letter };
  const isKept = hasRow(
    store,
    `SELECT 1 FROM Preview AS letter CROSS JOIN PopUidMovedAway AS moved ON ${IS_ONLY_COPY}
     WHERE letter.accountId = @accountId AND letter.messageId = @messageId AND letter.date = @date LIMIT 1`,
    values,
  );
  if (isKept)
    store.run(
      `INSERT INTO PopUidMovedAway (accountId, popUID, messageId, date)
       VALUES (@accountId, @popUID, @messageId, @date)`,
      values,
    );
  return isKept;
}

export function getMessageDateByPopUID(store: Store, popUID: string, accountId: number): Date | undefined {
  // The ids of POP3 letters are unique within one mailbox only, so the account must match, too.
  const row = store.row<Pick<PreviewRow, 'date'>>(
    `SELECT date FROM Preview WHERE accountId = @accountId AND popUID = @popUID
     UNION ALL SELECT date FROM PopUidMovedAway WHERE accountId = @accountId AND popUID = @popUID LIMIT 1`,
    { accountId, popUID },
  );
  return row?.date ? new Date(row.date) : undefined;
}

type PopMessage = Pick<PreviewRow, 'id' | 'popUID'>;

/**
 * Letters of which the account's server had a copy. If it no longer lists them, a full sync deletes them here or keeps them as
 * stored only on this device.
 */
export const getPOP3MessageUIDs = (store: Store, accountId: number): PopMessage[] =>
  store.rows(
    `SELECT id, popUID FROM Preview WHERE accountId = ? AND popUID <> '' AND localMessage <> 1 ORDER BY id`,
    accountId,
  );

/** Whether `getPOP3MessageUIDs` returns a letter with this id. */
export const hasCopyOnPopServer = (store: Store, popUID: string, accountId: number): boolean =>
  hasRow(
    store,
    'SELECT 1 FROM Preview WHERE accountId = ? AND popUID = ? AND localMessage <> 1',
    accountId,
    popUID,
  );

/** Letters of a POP3 account that earlier versions stored without a source. `restorePopLetters` fetches it. */
export const getPopLettersWithoutSource = (store: Store, accountId: number): PopMessage[] =>
  store.rows(
    `SELECT id, popUID FROM Preview WHERE accountId = ? AND popUID <> '' AND localMessage <> 1
       AND NOT EXISTS (SELECT 1 FROM Message WHERE previewId = Preview.id) ORDER BY id`,
    accountId,
  );

/** Letters that are to be stored only on this device. If the server still has a copy, the next full sync deletes it there. */
export const getKeptPopMessages = (store: Store, accountId: number): PopMessage[] =>
  store.rows(
    `SELECT id, popUID FROM Preview WHERE accountId = ? AND popUID <> '' AND localMessage = 1 ORDER BY id`,
    accountId,
  );
