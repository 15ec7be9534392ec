import { MessageFlag } from '../../../constants';
import type { Store } from '../Store';

/** What of a letter counts for its thread. */
interface ThreadLetter {
  readonly id: number;
  readonly date: string | null;
  readonly allFlags: number | null;
  readonly localMessage: number | null;
}

interface StoredThreadLetter extends ThreadLetter {
  readonly messageId: string | null;
}

const isSeen = ({ allFlags }: Pick<ThreadLetter, 'allFlags'>): boolean =>
  ((allFlags ?? 0) & MessageFlag.MessageFlagSeen) !== 0;

/** All letters of the thread, copies in several folders included, the latest last. */
export const threadLetters = (store: Store, threadId: number): StoredThreadLetter[] =>
  store.rows(
    'SELECT id, date, messageId, allFlags, localMessage FROM Preview WHERE threadId = ? ORDER BY date, id',
    threadId,
  );

/**
 * Keeps one of the copies that a letter has in several folders. A copy that was read goes first: the server marks the
 * others only later.
 */
export function onePerLetter<Letter extends Pick<StoredThreadLetter, 'id' | 'messageId' | 'allFlags'>>(
  letters: readonly Letter[],
): Letter[] {
  const kept = new Map<string | number, Letter>();
  const keyOf = ({ messageId, id }: Letter) => messageId || id;
  for (const letter of letters) {
    const known = kept.get(keyOf(letter));
    if (!known || (isSeen(letter) && !isSeen(known))) kept.set(keyOf(letter), letter);
  }
  return letters.filter((letter) => kept.get(keyOf(letter)) === letter);
}

const countUnread = (letters: readonly ThreadLetter[]): number =>
  letters.filter((letter) => !isSeen(letter)).length;

/** Brings the thread's row in line with its letters, given the latest last. */
export function updateThreadParams(store: Store, threadId: number, letters: readonly ThreadLetter[]): void {
  const end = letters.at(-1);
  store.run(
    `UPDATE Thread SET threadLength = @length, unread = @unread, localMessagesCount = @local
       ${end ? ', endId = @endId, latestUpdate = @latestUpdate' : ''}
     WHERE id = @threadId`,
    {
      threadId,
      length: letters.length,
      unread: countUnread(letters),
      local: letters.filter(({ localMessage }) => localMessage).length,
      endId: end?.id,
      latestUpdate: end?.date,
    },
  );
}

/** Counts every row of the thread, the copies of a letter too. A thread without letters keeps its row. */
export const updateThreadParamsById = (store: Store, threadId: number): void =>
  store.transaction(() => updateThreadParams(store, threadId, threadLetters(store, threadId)));

/** To be called when a letter of the thread became read or unread. */
export function updateUreadCount(store: Store, threadId: number): void {
  store.transaction(() => {
    const unread = countUnread(onePerLetter(threadLetters(store, threadId)));
    store.run('UPDATE Thread SET unread = ? WHERE id = ?', unread, threadId);
  });
}

/** Counts the thread's letters that are kept only here; gives their number. */
export function updateLocalCount(store: Store, threadId: number): number {
  return store.transaction(() => {
    const count = threadLetters(store, threadId).filter(({ localMessage }) => localMessage).length;
    store.run('UPDATE Thread SET localMessagesCount = ? WHERE id = ?', count, threadId);
    return count;
  });
}
