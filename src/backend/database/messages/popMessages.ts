import type { PreviewRow, StoredPreview } from '../../../types/messagePreview';
import { hasRow, LISTED } from '../statements';
import type { Store } from '../Store';
import { asStored } from '../storedPreview';
import { sourceSizeNow } from './sources';

/** Whether the letter came already, also when it was deleted here or moved to another account since. */
export const checkMessageByPopUID = (store: Store, popUID: string, accountId: number): boolean =>
  hasRow(
    store,
    `SELECT 1 FROM Preview WHERE accountId = @accountId AND popUID = @popUID
     UNION ALL SELECT 1 FROM PopUidMovedAway WHERE accountId = @accountId AND popUID = @popUID LIMIT 1`,
    { accountId, popUID },
  );

/**
 * To be called before letters are deleted for ever, or leave their account: a server that still lists them would give them
 * again.
 */
export function rememberPopUids(store: Store, previewIds: readonly number[]): void {
  store.transaction(() => {
    const letters = store.rows<{ id: number }>(
      `SELECT id FROM Preview WHERE id ${LISTED} AND popUID <> ''`,
      JSON.stringify(previewIds),
    );
    for (const { id } of letters)
      store.run(
        `INSERT INTO PopUidMovedAway (accountId, popUID, messageId, size, date)
         SELECT accountId, popUID, messageId, @size, date FROM Preview WHERE id = @id
           AND accountId IN (SELECT id FROM MailAccount)`,
        { id, size: sourceSizeNow(store, id) },
      );
  });
}

/** A letter that was deleted here, or moved to another account, and that its server may still list. */
export interface PopLetterAway {
  readonly id: number;
  readonly popUID: string;
  readonly messageId: string;
  readonly size: number;
  /** When it was written; unknown of those that went before this was noted. */
  readonly date: string | null;
}

export const getPopLettersAway = (store: Store, accountId: number): PopLetterAway[] =>
  store.rows(
    `SELECT rowid AS id, popUID, messageId, size, date FROM PopUidMovedAway
     WHERE accountId = ? AND messageId <> '' AND size > 0`,
    accountId,
  );

/** Its server lists it under another id from now on. */
export const setPopUidAway = (store: Store, { id }: Pick<PopLetterAway, 'id'>, popUID: string): void =>
  void store.run('UPDATE PopUidMovedAway SET popUID = ? WHERE rowid = ?', popUID, id);

/** The ids of POP3 letters are unique within one mailbox only, so each question names the account. */
const OF_LETTER = 'FROM Preview WHERE accountId = ? AND popUID = ? ORDER BY id LIMIT 1';

export function findMessageByPopUID(
  store: Store,
  popUID: string,
  accountId: number,
): StoredPreview | undefined {
  const row = store.row<PreviewRow>(`SELECT * ${OF_LETTER}`, accountId, popUID);
  return row && asStored(store, row);
}

export function getMessageDateByPopUID(store: Store, popUID: string, accountId: number): Date | undefined {
  const row = store.row<Pick<PreviewRow, 'date'>>(`SELECT date ${OF_LETTER}`, accountId, popUID);
  return row?.date ? new Date(row.date) : undefined;
}

type PopMessage = Pick<PreviewRow, 'id' | 'popUID'>;

/** The account's letters that its server may remove by no longer listing them: those that it has listed. */
export const getPOP3MessageUIDs = (store: Store, accountId: number): PopMessage[] =>
  store.rows(
    `SELECT id, popUID FROM Preview WHERE accountId = ? AND popUID <> '' AND localMessage <> 1 ORDER BY id`,
    accountId,
  );

/** Those of them that have no source here. */
export const getPopLettersWithoutSource = (store: Store, accountId: number): PopMessage[] =>
  store.rows(
    `SELECT id, popUID FROM Preview WHERE accountId = ? AND popUID <> '' AND localMessage <> 1
       AND NOT EXISTS (SELECT 1 FROM Message WHERE previewId = Preview.id) ORDER BY id`,
    accountId,
  );

/** Its server lists the letter under another id from now on. */
export function setPopUid(store: Store, previewId: number, popUID: string): void {
  store.run('UPDATE Preview SET popUID = ? WHERE id = ?', popUID, previewId);
}

/**
 * Those that are kept only here, or those that a Message-ID names, or the date where there is none. Their server should no longer
 * list them.
 */
export const getKeptPopMessages = (
  store: Store,
  accountId: number,
  name?: { readonly messageId: string; readonly date?: string },
): PopMessage[] => {
  // What the store makes up for a letter without a Message-ID names no host.
  const isNamed = name?.messageId ? 'messageId = @messageId' : `date = @date AND messageId NOT LIKE '%@%'`;
  return store.rows(
    `SELECT id, popUID FROM Preview WHERE accountId = @accountId AND popUID <> '' AND localMessage = 1
       ${name ? `AND ${isNamed}` : ''} ORDER BY id`,
    { accountId, messageId: name?.messageId, date: name?.date ?? null },
  );
};
