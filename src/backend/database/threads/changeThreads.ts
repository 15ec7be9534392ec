import type { PreviewRow } from '../../../types/messagePreview';
import { failure } from '../../failure';
import { newId } from '../newId';
import { hasRow } from '../statements';
import type { Store } from '../Store';
import { renewThreadLinks } from './threadLinks';
import { onePerLetter, threadLetters, updateThreadParams, updateThreadParamsById } from './threadParams';

const linkMessage = (store: Store, msgId: number, threadId: number | null) =>
  store.run('UPDATE Preview SET threadId = ? WHERE id = ?', threadId, msgId);

const isThread = (store: Store, id: number) => hasRow(store, 'SELECT 1 FROM Thread WHERE id = ?', id);

function threadOf(store: Store, msgId: number): number | undefined {
  const query = 'SELECT threadId FROM Preview WHERE id = ?';
  return store.row<{ threadId: number | null }>(query, msgId)?.threadId || undefined;
}

/** Opens a thread for the letter alone; gives the thread's id. */
export function createSingleMessageThread(store: Store, msgId: number): number {
  return store.transaction(() => {
    const letter = store.row<Pick<PreviewRow, 'subject'>>('SELECT subject FROM Preview WHERE id = ?', msgId);
    if (!letter)
      throw failure({
        title: 'Не удалось создать цепочку',
        text: 'DataBase::createSingleMessageThread: processed message not found',
        service: 'Почта',
        operation: 'Добавление цепочки сообщений',
      });
    removeMessageFromThread(store, msgId);
    const threadId = newId(store, 'Thread');
    store.run(
      'INSERT INTO Thread (id, endId, starred, subject) VALUES (?, ?, 0, ?)',
      threadId,
      msgId,
      letter.subject,
    );
    linkMessage(store, msgId, threadId);
    updateThreadParamsById(store, threadId);
    return threadId;
  });
}

/** Puts the letter into the thread, which then counts the copies of a letter as one. Links are left to the caller. */
export function addMessageToThread(store: Store, msgId: number, threadId: number): void {
  store.transaction(() => {
    if (!isThread(store, threadId))
      throw failure({
        title: 'Не удалось получить информацию об обновляемой цепочке',
        text: 'DataBase::addMessageToThread: threadInfo is undefined',
        service: 'Почта',
        operation: 'Обновление информации о цепочке сообщений',
      });
    if (threadOf(store, msgId) !== threadId) removeMessageFromThread(store, msgId);
    linkMessage(store, msgId, threadId);
    updateThreadParams(store, threadId, onePerLetter(threadLetters(store, threadId)));
  });
}

/** Takes the letter out of its thread, which is recounted, or ends with its last letter. */
export function removeMessageFromThread(store: Store, msgId: number, threadId?: number): void {
  store.transaction(() => {
    const left = new Set([threadId, threadOf(store, msgId)]);
    linkMessage(store, msgId, null);
    for (const thread of left) if (thread) renewThread(store, thread);
  });
}

/** Brings a thread in line after letters have left it. */
export function renewThread(store: Store, threadId: number): void {
  const letters = threadLetters(store, threadId);
  if (letters.length === 0) {
    // Its links go with it.
    store.run('DELETE FROM Thread WHERE id = ?', threadId);
    return;
  }
  updateThreadParams(store, threadId, letters);
  renewThreadLinks(store, threadId);
}

/**
 * Moves the letters of all the threads into the first one and gives its id. A thread that has gone meanwhile is passed
 * over. The kept one is counted when the letter that joins them is added.
 */
export function mergeThreads(store: Store, threads: readonly number[]): number | undefined {
  return store.transaction(() => {
    const [kept, ...others] = [...new Set(threads)].filter((id) => isThread(store, id));
    if (kept === undefined || others.length === 0) return kept;
    for (const other of others) {
      store.run('UPDATE Preview SET threadId = ? WHERE threadId = ?', kept, other);
      store.run('DELETE FROM Thread WHERE id = ?', other);
    }
    renewThreadLinks(store, kept);
    return kept;
  });
}
