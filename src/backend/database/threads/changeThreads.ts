import { SECTION } from '../../../constants/sections';
import type { PreviewRow } from '../../../types/messagePreview';
import { failure } from '../../failure';
import { newId } from '../newId';
import { hasRow, LISTED } from '../statements';
import type { Store } from '../Store';
import { dropLinksOf, LINKED, takeOverLinks, type Linked } from './threadLinks';
import { countThread } from './threadParams';

export const linkMessage = (store: Store, msgId: number, threadId: number | null) =>
  store.run('UPDATE Preview SET threadId = ? WHERE id = ?', threadId, msgId);

const isThread = (store: Store, id: number) => hasRow(store, 'SELECT 1 FROM Thread WHERE id = ?', id);

/** Opens a thread for the letter alone; gives the thread's id. */
export const createSingleMessageThread = (store: Store, msgId: number): number =>
  store.transaction(() => {
    const threadId = openThread(store, msgId);
    countThread(store, threadId);
    return threadId;
  });

/** The same, to be called in a transaction, and leaves the counting to the caller. */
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

/** Puts the letter into the thread, which then counts the copies of a letter as one. Links are left to the caller. */
export function addMessageToThread(store: Store, msgId: number, threadId: number): void {
  store.transaction(() => {
    joinThread(store, msgId, threadId);
    countThread(store, threadId);
  });
}

/** Puts the letter into the thread and leaves the counting to the caller. */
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

/** A letter as it stands in its thread. */
export type Threaded = Linked & { readonly id: number; readonly threadId: number };

/** To be asked before letters leave their threads: of the others, `renewThreads` learns what the threads have lost. */
export const readThreaded = (store: Store, ids: readonly number[]): Threaded[] =>
  store.rows(
    `SELECT id, threadId, ${LINKED} FROM Preview WHERE id ${LISTED} AND threadId IS NOT NULL`,
    JSON.stringify(ids),
  );

/** Brings threads in line after these letters have left them. */
export function renewThreads(store: Store, left: readonly Threaded[]): void {
  for (const threadId of new Set(left.map((letter) => letter.threadId)))
    renewThread(
      store,
      threadId,
      left.filter((letter) => letter.threadId === threadId),
    );
}

/** A thread that has lost its last letter ends. */
function renewThread(store: Store, threadId: number, left: readonly Linked[]): void {
  // The thread's links go with its row.
  if (countThread(store, threadId) === 0) store.run('DELETE FROM Thread WHERE id = ?', threadId);
  else dropLinksOf(store, threadId, left);
}

/** Takes the letter out of its thread, which is recounted, as is the thread named beside it. */
export function removeMessageFromThread(store: Store, msgId: number, threadId?: number): void {
  store.transaction(() => {
    const left = readThreaded(store, [msgId]);
    // Few letters have one that are put into another.
    if (left.length > 0) linkMessage(store, msgId, null);
    renewThreads(store, left);
    if (threadId && threadId !== left[0]?.threadId) renewThread(store, threadId, []);
  });
}

/**
 * Moves the letters of all the threads into the first one and gives its id. A thread that has gone meanwhile is passed
 * over. The kept one is counted when the letter that joins them is added.
 */
export function mergeThreads(store: Store, threads: readonly number[]): number | undefined {
  if (threads.length === 0) return undefined;
  return store.transaction(() => {
    const [kept, ...others] = [...new Set(threads)].filter((id) => isThread(store, id));
    if (kept === undefined || others.length === 0) return kept;
    takeOverLinks(store, kept, others);
    const ids = JSON.stringify(others);
    store.run(`UPDATE Preview SET threadId = ? WHERE threadId ${LISTED}`, kept, ids);
    store.run(`DELETE FROM Thread WHERE id ${LISTED}`, ids);
    return kept;
  });
}
