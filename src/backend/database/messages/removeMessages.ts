import { setImmediate as nextTurn } from 'node:timers/promises';
import { takeAttachments } from '../attachments/deleteAttachments';
import { removeAttachmentsFiles, removeMessagesFiles } from '../messageFiles';
import { hasRow, LISTED } from '../statements';
import type { Store } from '../Store';
import { readThreaded, renewThreads } from '../threads/changeThreads';
import { findByUid } from './findMessages';
import { noteRemoved } from './ruleLetters';
import { IS_MIRROR } from './unsettledMessages';

/**
 * Other processes wait while a transaction writes: a large folder is cleared in steps of this many letters. What a step
 * changes also fits into the database's memory; larger steps take longer in all.
 */
const LETTERS_AT_ONCE = 100;

/**
 * Removes letters with all that belongs to them; their threads are counted anew. Each letter goes whole or not at all.
 * The files follow in the background.
 */
export async function removeMessages(store: Store, previewIds: readonly number[]): Promise<void> {
  for (let start = 0; start < previewIds.length; start += LETTERS_AT_ONCE, await nextTurn())
    removeAtOnce(store, previewIds.slice(start, start + LETTERS_AT_ONCE));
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

/**
 * Removes all letters that a query finds, in steps. `finish` runs in one transaction with the last of them, so that none
 * can come in between.
 */
export async function removeFound(
  store: Store,
  letters: string,
  values: object,
  finish: () => void,
): Promise<void> {
  while (removeSome(store, letters, values)) await nextTurn();
  store.transaction(() => {
    while (removeSome(store, letters, values));
    finish();
  });
}

const removeAtOnce = (store: Store, previewIds: readonly number[]): void =>
  store.transaction(() => {
    noteRemoved(store, previewIds);
    const threaded = readThreaded(store, previewIds);
    const attachments = takeAttachments(store, previewIds);
    const sources = takeSources(store, previewIds);
    store.run(`DELETE FROM Preview WHERE id ${LISTED}`, JSON.stringify(previewIds));
    renewThreads(store, threaded);
    store.afterCommit(() => {
      void removeAttachmentsFiles(attachments);
      void removeMessagesFiles(sources);
    });
  });

const PATHS = ['contentPath', 'decryptedContentPath'] as const;

/**
 * Removes the rows of the sources; gives the files that they named, to be removed after the transaction. Earlier
 * programs could store two letters in one file: it stays for the other.
 */
export function takeSources(store: Store, previewIds: readonly number[]): string[] {
  const ids = JSON.stringify(previewIds);
  const sources = store.rows<Record<(typeof PATHS)[number], string | null>>(
    `SELECT ${PATHS.join()} FROM Message WHERE previewId ${LISTED}`,
    ids,
  );
  store.run(`DELETE FROM Message WHERE previewId ${LISTED}`, ids);
  const isNamed = (path: string) =>
    PATHS.some((column) => hasRow(store, `SELECT 1 FROM Message WHERE ${column} = ? LIMIT 1`, path));
  return sources
    .flatMap((source) => PATHS.map((column) => source[column]))
    .filter((path): path is string => !!path && !isNamed(path));
}

/** Removes the letter if it still stands in the folder. */
export function messageRemove(store: Store, previewId: number, folderId: number): void {
  store.transaction(() => {
    const query = 'SELECT 1 FROM Preview WHERE id = ? AND folderId = ?';
    if (hasRow(store, query, previewId, folderId)) removeAtOnce(store, [previewId]);
  });
}

/** For letters that the server no longer has. One that is kept only here stays, as does one on its way elsewhere. */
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
 * Forgets what the server held in the folder, for a server that has numbered its letters anew. Letters that are kept
 * only here or on their way elsewhere stay, without their old number.
 */
export async function messageClearFolderData(
  store: Store,
  accountId: number,
  folderId: number,
): Promise<void> {
  const ofServer = `SELECT id FROM Preview WHERE folderId = @folderId AND accountId = @accountId AND ${IS_MIRROR}`;
  await removeFound(store, ofServer, { folderId, accountId }, () => {
    // Of these the server still has a copy that must go, now under another number.
    store.run(
      `INSERT INTO UnsettledPreview (previewId) SELECT id FROM Preview WHERE folderId = ? AND UID <> 0
       ON CONFLICT DO NOTHING`,
      folderId,
    );
    store.run('UPDATE Preview SET UID = 0 WHERE folderId = ? AND UID <> 0', folderId);
    store.run('DELETE FROM SyncMessage WHERE folderId = ? AND accountId = ?', folderId, accountId);
  });
}
