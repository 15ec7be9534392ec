import type { PreviewRow } from '../../../types/messagePreview';
import { LISTED } from '../statements';
import type { Store } from '../Store';
import { joinThread, mergeThreads, openThread, readThreaded } from './changeThreads';
import { FOLDERS_APART } from './findThreads';
import { addLinksOf } from './threadLinks';
import { countThread } from './threadParams';

/**
 * Puts a letter where it belongs: into the thread of the letters that it hangs together with, which may join several
 * threads, or into one of its own. Gives the thread's id. All in one transaction, so that no other process merges a
 * thread away that was just found.
 */
export function threadMessage(store: Store, msgId: number): number {
  return store.transaction(() => {
    const threadId = findThread(store, msgId);
    countThread(store, threadId);
    return threadId;
  });
}

/**
 * Letters in Drafts, Trash and Spam, each with the last letter that was joined through it. All other letters behind it are in the
 * same thread, so the next one need not look for them again. Holds for one transaction: other processes change threads, too.
 */
export type Passed = Map<number, number>;

/** As `threadMessage`, but leaves the counting to the caller, who may have more letters for the thread. */
export function findThread(store: Store, msgId: number, passed: Passed = new Map()): number {
  const related = mergeThreads(store, findRelatedThreads(store, msgId, passed));
  if (related !== undefined) joinThread(store, msgId, related);
  const threadId = related ?? openThread(store, msgId);
  addLinksOf(store, threadId, readThreaded(store, [msgId]));
  return threadId;
}

const isApart = (letter: string) =>
  `coalesce((SELECT flags FROM Folder WHERE id = ${letter}.folderId), 0) & ${FOLDERS_APART} <> 0`;

/**
 * Copies of the letter, and what `letters` answer or are answered by: one letter of each thread, and every letter in Drafts,
 * Trash and Spam.
 */
const NEIGHBOURS = `
  WITH letter AS (SELECT id, messageId FROM Preview WHERE id IN (SELECT value FROM json_each(@letters))),
  near AS (
    SELECT copy.id FROM letter
      CROSS JOIN Preview AS copy INDEXED BY preview_by_messageid ON copy.messageId = letter.messageId
    WHERE letter.id = @msgId
    UNION
    SELECT link.previewId FROM letter CROSS JOIN "References" AS link ON link.refMessageId = letter.messageId
    UNION
    SELECT answered.id FROM letter
      CROSS JOIN "References" AS link ON link.previewId = letter.id
      CROSS JOIN Preview AS answered INDEXED BY preview_by_messageid ON answered.messageId = link.refMessageId
  )
  SELECT min(neighbour.id) AS id, ${isApart('neighbour')} AS isApart
  FROM near CROSS JOIN Preview AS neighbour ON neighbour.id = near.id
  WHERE neighbour.accountId = @accountId AND neighbour.threadId IS NOT NULL
  GROUP BY neighbour.threadId, CASE WHEN isApart THEN neighbour.id END`;

const THREADS = `
  SELECT threadId, (SELECT min(date) FROM Preview WHERE threadId = letter.threadId) AS start
  FROM Preview AS letter WHERE id ${LISTED} AND threadId IS NOT NULL
  GROUP BY threadId ORDER BY start, threadId`;

type Letter = Pick<PreviewRow, 'messageId' | 'accountId'> & { readonly isApart: number };

/**
 * The threads next to a letter, that with the earliest letter first. The search goes on only behind letters in Drafts, Trash and
 * Spam, which stand alone: what is behind others is in their threads already.
 */
function findRelatedThreads(store: Store, msgId: number, passed: Passed): number[] {
  const letter = store.row<Letter>(
    `SELECT messageId, accountId, ${isApart('Preview')} AS isApart FROM Preview WHERE id = ?`,
    msgId,
  );
  if (!letter?.messageId || letter.isApart) return [];
  const { accountId } = letter;
  const found = new Set<number>();
  for (let letters = [msgId]; letters.length > 0;) {
    const neighbours = store.rows<{ id: number; isApart: number }>(NEIGHBOURS, {
      letters: JSON.stringify(letters),
      msgId,
      accountId,
    });
    letters = [];
    for (const { id, isApart } of neighbours) {
      const joined = isApart ? passed.get(id) : id;
      if (isApart) passed.set(id, msgId);
      if (joined === undefined) letters.push(id);
      else found.add(joined);
    }
  }
  return store
    .rows<{ threadId: number }>(THREADS, JSON.stringify([...found]))
    .map(({ threadId }) => threadId);
}
