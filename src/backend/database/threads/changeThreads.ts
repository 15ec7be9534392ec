import { SECTION } from '../../../constants/sections';
import type { PreviewRow } from '../../../types/messagePreview';
import { failure } from '../../failure';
import { newId } from '../newId';
import { hasRow, IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';
import { dropLinksOf, LINKED, takeOverLinks, type Linked } from './threadLinks';
import { countThread } from './threadParams';

export const linkMessage = (store: Store, msgId: number, threadId: number | null) =>
  store.run('UPDATE Preview SET threadId = ? WHERE id = ?', threadId, msgId);

const isThread = (store: Store, id: number) => hasRow(store, 'SELECT 1 FROM Thread WHERE id = ?', id);

export const createSingleMessageThread = (store: Store, msgId: number): number =>
  store.transaction(() => {
    const threadId = openThread(store, msgId);
    countThread(store, threadId);
    return threadId;
  });

/** Like `createSingleMessageThread`, but must be called in a transaction. The caller updates the counters with `countThread`. */
export function openThread(store: Store, msgId: number): number {
  const query = 'SELECT subject, threadId FROM Preview WHERE id = ?';
  const letter = store.row<Pick<PreviewRow, 'subject' | 'threadId'>>(query, msgId);
  if (!letter)
    throw failure({
      title: 'Не удалось создать цепочку',
      text: 'DataBase::createSingleMessageThread: processed message not found',
      service: SECTION.mail,
      operation: 'Добавление цепочки сообщений',
    });
  if (letter.threadId !== null) removeMessageFromThread(store, msgId);
  const threadId = newId(store, 'Thread');
  store.run(
    'INSERT INTO Thread (id, endId, starred, subject) VALUES (?, ?, 0, ?)',
    threadId,
    msgId,
    letter.subject,
  );
  linkMessage(store, msgId, threadId);
  return threadId;
}

/** Adds the letter to the conversation and updates its counters. The caller updates the links to folders and addresses. */
export function addMessageToThread(store: Store, msgId: number, threadId: number): void {
  store.transaction(() => {
    joinThread(store, msgId, threadId);
    countThread(store, threadId);
  });
}

/** Adds the letter to the conversation. The caller updates the counters with `countThread`. */
export function joinThread(store: Store, msgId: number, threadId: number): void {
  if (!isThread(store, threadId))
    throw failure({
      title: 'Не удалось получить информацию об обновляемой цепочке',
      text: 'DataBase::addMessageToThread: threadInfo is undefined',
      service: SECTION.mail,
      operation: 'Обновление информации о цепочке сообщений',
    });
  const left = readThreaded(store, [msgId]).filter((letter) => letter.threadId !== threadId);
  linkMessage(store, msgId, threadId);
  renewThreads(store, left);
}

/** A letter that belongs to a conversation. */
export type Threaded = Linked & { readonly id: number; readonly threadId: number };

/**
 * Call this before letters leave their conversations. `renewThreads` needs the result to find folders and addresses that the
 * conversations are then no longer linked to.
 */
export const readThreaded = (store: Store, ids: readonly number[]): Threaded[] =>
  store.rows(
    `SELECT id, threadId, ${LINKED} FROM Preview WHERE id ${IN_JSON_LIST} AND threadId IS NOT NULL`,
    JSON.stringify(ids),
  );

/**
 * Call this after letters have left their conversations. Updates the counters of these conversations, and their links to folders
 * and addresses. `left` is what `readThreaded` returned before.
 */
export function renewThreads(store: Store, left: readonly Threaded[]): void {
  for (const threadId of new Set(left.map((letter) => letter.threadId)))
    renewThread(
      store,
      threadId,
      left.filter((letter) => letter.threadId === threadId),
    );
}

/** Updates the counters of a conversation, and its links to folders and addresses. Deletes it if it has no letters left. */
function renewThread(store: Store, threadId: number, left: readonly Linked[]): void {
  // `ON DELETE CASCADE` deletes the links, too.
  if (countThread(store, threadId) === 0) store.run('DELETE FROM Thread WHERE id = ?', threadId);
  else dropLinksOf(store, threadId, left);
}

/**
 * Removes the letter from its conversation, and updates that conversation. If `threadId` names another one, updates that, too.
 */
export function removeMessageFromThread(store: Store, msgId: number, threadId?: number): void {
  store.transaction(() => {
    const left = readThreaded(store, [msgId]);
    if (left.length > 0) linkMessage(store, msgId, null);
    renewThreads(store, left);
    if (threadId && threadId !== left[0]?.threadId) renewThread(store, threadId, []);
  });
}

/**
 * Merges conversations into the first one that still exists, and returns its id. Does not update the counters: the caller does so
 * after adding the letter that connects the conversations.
 */
export function mergeThreads(store: Store, threads: readonly number[]): number | undefined {
  if (threads.length === 0) return undefined;
  return store.transaction(() => {
    const [kept, ...others] = [...new Set(threads)].filter((id) => isThread(store, id));
    if (kept === undefined || others.length === 0) return kept;
    takeOverLinks(store, kept, others);
    const ids = JSON.stringify(others);
    store.run(`UPDATE Preview SET threadId = ? WHERE threadId ${IN_JSON_LIST}`, kept, ids);
    store.run(`DELETE FROM Thread WHERE id ${IN_JSON_LIST}`, ids);
    return kept;
  });
}
