import { setImmediate as nextTurn } from 'node:timers/promises';
import { deleteAttachmentRows } from '../attachments/deleteAttachments';
import { removeAttachmentsFiles, removeMessagesFiles } from '../messageFiles';
import { hasRow, IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';
import { readThreaded, renewThreads } from '../threads/changeThreads';
import { findByUid } from './findMessages';
import { recordRemovedForRules } from './ruleLetters';
import { IS_MIRROR } from './unsettledMessages';

/**
 * Letters deleted per transaction. Larger transactions block other processes for longer, and no longer fit into SQLite's cache,
 * which makes them slower.
 */
const LETTERS_AT_ONCE = 100;

/**
 * Deletes letters with everything that belongs to them, and updates their conversations. Each letter is deleted completely or not
 * at all. Their files are deleted in the background.
 */
export async function removeMessages(store: Store, previewIds: readonly number[]): Promise<void> {
  for (let start = 0; start < previewIds.length; start += LETTERS_AT_ONCE, await nextTurn())
    removeAtOnce(store, previewIds.slice(start, start + LETTERS_AT_ONCE));
}

/**
 * Deletes one batch of the letters that the query `letters` finds. Returns true if there may be more. The query runs again for
 * each batch, so that letters that are marked as local in the meantime stay.
 */
export const deleteBatch = (store: Store, letters: string, values: object): boolean =>
  store.transaction(() => {
    const some = store.rows<{ id: number }>(`${letters} LIMIT ${LETTERS_AT_ONCE}`, values);
    removeAtOnce(
      store,
      some.map(({ id }) => id),
    );
    return some.length === LETTERS_AT_ONCE;
  });

/**
 * Deletes all letters that a query finds, in batches. `finish` runs in the same transaction as the last batch, so that no letter
 * is added in between.
 */
export async function deleteInBatches(
  store: Store,
  letters: string,
  values: object,
  finish: () => void,
): Promise<void> {
  while (deleteBatch(store, letters, values)) await nextTurn();
  store.transaction(() => {
    while (deleteBatch(store, letters, values));
    finish();
  });
}

const removeAtOnce = (store: Store, previewIds: readonly number[]): void =>
  store.transaction(() => {
    recordRemovedForRules(store, previewIds);
    const threaded = readThreaded(store, previewIds);
    const attachments = deleteAttachmentRows(store, previewIds);
    const sources = deleteSourceRows(store, previewIds);
    store.run(`DELETE FROM Preview WHERE id ${IN_JSON_LIST}`, JSON.stringify(previewIds));
    renewThreads(store, threaded);
    store.afterCommit(() => {
      void removeAttachmentsFiles(attachments);
      void removeMessagesFiles(sources);
    });
  });

const PATHS = ['contentPath', 'decryptedContentPath'] as const;

/**
 * Deletes the source rows of letters. Returns their files, to be deleted after the transaction. Skips files that another letter
 * uses, as earlier versions could store two letters in one file.
 */
export function deleteSourceRows(store: Store, previewIds: readonly number[]): string[] {
  const ids = JSON.stringify(previewIds);
  const sources = store.rows<Record<(typeof PATHS)[number], string | null>>(
    `SELECT ${PATHS.join()} FROM Message WHERE previewId ${IN_JSON_LIST}`,
    ids,
  );
  store.run(`DELETE FROM Message WHERE previewId ${IN_JSON_LIST}`, ids);
  const isNamed = (path: string) =>
    PATHS.some((column) => hasRow(store, `SELECT 1 FROM Message WHERE ${column} = ? LIMIT 1`, path));
  return sources
    .flatMap((source) => PATHS.map((column) => source[column]))
    .filter((path): path is string => !!path && !isNamed(path));
}

/** Deletes the letter if it is still in the folder. */
export function messageRemove(store: Store, previewId: number, folderId: number): void {
  store.transaction(() => {
    const query = 'SELECT 1 FROM Preview WHERE id = ? AND folderId = ?';
    if (hasRow(store, query, previewId, folderId)) removeAtOnce(store, [previewId]);
  });
}

/** Deletes a letter that the server no longer has, unless it is stored only on this device or is being moved. */
export function messageRemoveByUid(
  store: Store,
  messageUid: number,
  folderId: number,
  profileId: number,
): void {
  store.transaction(() => {
    const letter = findByUid(store, profileId, folderId, messageUid);
    if (!letter) console.error(`Unable to find message with UID ${messageUid}`);
    else if (hasRow(store, `SELECT 1 FROM Preview WHERE id = ? AND ${IS_MIRROR}`, letter.id))
      removeAtOnce(store, [letter.id]);
  });
}

/**
 * Deletes the letters of a folder. Call this if its server has assigned new UIDs, so that they are fetched again, or if the
 * folder can no longer hold letters. Letters that are stored only on this device or are being moved stay, without their old UID.
 */
export async function messageClearFolderData(
  store: Store,
  accountId: number,
  folderId: number,
): Promise<void> {
  const ofServer = `SELECT id FROM Preview WHERE folderId = @folderId AND accountId = @accountId AND ${IS_MIRROR}`;
  await deleteInBatches(store, ofServer, { folderId, accountId }, () => {
    // Letters stored only on this device may still have a copy on the server, now with a new UID. Their rows in
    // `UnsettledPreview` make the next full sync delete that copy.
    store.run(
      `INSERT INTO UnsettledPreview (previewId) SELECT id FROM Preview WHERE folderId = ? AND UID <> 0
       ON CONFLICT DO NOTHING`,
      folderId,
    );
    store.run('UPDATE Preview SET UID = 0 WHERE folderId = ? AND UID <> 0', folderId);
    store.run('DELETE FROM SyncMessage WHERE folderId = ? AND accountId = ?', folderId, accountId);
  });
}
