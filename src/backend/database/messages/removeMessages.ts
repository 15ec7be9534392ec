import { takeAttachments } from '../attachments/deleteAttachments';
import { removeAttachmentsFiles, removeMessagesFiles } from '../messageFiles';
import { hasRow, LISTED } from '../statements';
import type { Store } from '../Store';
import { renewThread } from '../threads/changeThreads';
import { findByUid } from './findMessages';

/**
 * Other processes wait while a transaction writes: a large folder is cleared in steps of this many letters. What a step
 * changes also fits into the database's memory; larger steps take longer in all.
 */
const LETTERS_AT_ONCE = 100;

/**
 * Removes letters with all that belongs to them; their threads are counted anew. Each letter goes whole or not at all.
 * The files follow in the background.
 */
export function removeMessages(store: Store, previewIds: readonly number[]): void {
  for (let start = 0; start < previewIds.length; start += LETTERS_AT_ONCE)
    store.transaction(() => removeAtOnce(store, previewIds.slice(start, start + LETTERS_AT_ONCE)));
}

/**
 * Removes some of the letters that a query finds; true when there may be more. Each step asks anew, so that a letter
 * stays that was saved here while the steps before it ran.
 */
export const removeSome = (store: Store, letters: string, values: object): boolean =>
  store.transaction(() => {
    const some = store.rows<{ id: number }>(`${letters} LIMIT ${LETTERS_AT_ONCE}`, values);
    removeAtOnce(
      store,
      some.map(({ id }) => id),
    );
    return some.length === LETTERS_AT_ONCE;
  });

function removeAtOnce(store: Store, previewIds: readonly number[]): void {
  const ids = JSON.stringify(previewIds);
  const threads = store.rows<{ threadId: number }>(
    `SELECT DISTINCT threadId FROM Preview WHERE id ${LISTED} AND threadId IS NOT NULL`,
    ids,
  );
  const attachments = takeAttachments(store, previewIds);
  const sources = takeSources(store, previewIds);
  store.run(`DELETE FROM Preview WHERE id ${LISTED}`, ids);
  for (const { threadId } of threads) renewThread(store, threadId);
  store.afterCommit(() => {
    void removeAttachmentsFiles(attachments);
    void removeMessagesFiles(sources);
  });
}

/** Removes the rows of the sources; gives the files that they named, to be removed after the transaction. */
export function takeSources(store: Store, previewIds: readonly number[]): (string | null)[] {
  const ids = JSON.stringify(previewIds);
  const sources = store.rows<{ contentPath: string | null; decryptedContentPath: string | null }>(
    `SELECT contentPath, decryptedContentPath FROM Message WHERE previewId ${LISTED}`,
    ids,
  );
  store.run(`DELETE FROM Message WHERE previewId ${LISTED}`, ids);
  return sources.flatMap(({ contentPath, decryptedContentPath }) => [contentPath, decryptedContentPath]);
}

/** Removes the letter if it still stands in the folder. */
export function messageRemove(store: Store, previewId: number, folderId: number): void {
  store.transaction(() => {
    const query = 'SELECT 1 FROM Preview WHERE id = ? AND folderId = ?';
    if (hasRow(store, query, previewId, folderId)) removeMessages(store, [previewId]);
  });
}

/** For letters that the server no longer has. One that is kept only here stays. */
export function messageRemoveByUid(
  store: Store,
  messageUid: number,
  folderId: number,
  profileId: number,
): void {
  store.transaction(() => {
    const letter = findByUid(store, profileId, folderId, messageUid);
    if (!letter) console.error(`Unable to find message with UID ${messageUid}`);
    else if (letter.localMessage !== 1) removeMessages(store, [letter.id]);
  });
}

/**
 * Forgets what the server held in the folder, for a server that has numbered its letters anew. Letters that are kept
 * only here stay, without their old number.
 */
export function messageClearFolderData(store: Store, accountId: number, folderId: number): void {
  const ofServer =
    'SELECT id FROM Preview WHERE folderId = @folderId AND accountId = @accountId AND localMessage IS NOT 1';
  while (removeSome(store, ofServer, { folderId, accountId }));
  store.transaction(() => {
    store.run('UPDATE Preview SET UID = 0 WHERE folderId = ? AND UID <> 0', folderId);
    store.run('DELETE FROM SyncMessage WHERE folderId = ? AND accountId = ?', folderId, accountId);
  });
}
