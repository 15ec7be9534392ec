import type { PreviewRow } from '../../../types/messagePreview';
import { IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';
import { joinThread, mergeThreads, openThread, readThreaded } from './changeThreads';
import { SEPARATE_FOLDER_FLAGS } from './findThreads';
import { addLinksOf } from './threadLinks';
import { countThread } from './threadParams';

/**
 * Adds a letter to the conversation of related letters, or to a new one, and returns the id of the conversation. If the letter
 * connects several conversations, merges them. A single transaction keeps other processes from merging away the conversation in
 * between.
 */
export function threadMessage(store: Store, msgId: number): number {
  return store.transaction(() => {
    const threadId = findThread(store, msgId);
    countThread(store, threadId);
    return threadId;
  });
}

/**
 * Letters in Drafts, Trash and Spam that a search for related letters has passed, each with the letter that was searched for.
 * That letter is now in the conversation of all letters related through the key, so a later search need not continue from the
 * key. Valid for one transaction only, as other processes change conversations, too.
 */
export type PassedLetters = Map<number, number>;

/** Like `threadMessage`, but the caller updates the counters, as it may add more letters to the conversation. */
export function findThread(store: Store, msgId: number, passed: PassedLetters = new Map()): number {
  const related = mergeThreads(store, findRelatedThreads(store, msgId, passed));
  if (related !== undefined) joinThread(store, msgId, related);
  const threadId = related ?? openThread(store, msgId);
  addLinksOf(store, threadId, readThreaded(store, [msgId]));
  return threadId;
}

const isApart = (letter: string) =>
  `coalesce((SELECT flags FROM Folder WHERE id = ${letter}.folderId), 0) & ${SEPARATE_FOLDER_FLAGS} <> 0`;

/**
 * Finds copies of the letter `@msgId`, and letters that `@letters` answer or are answered by. One letter of each conversation is
 * enough, but every letter in Drafts, Trash and Spam is returned, as the search continues from these.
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
  FROM Preview AS letter WHERE id ${IN_JSON_LIST} AND threadId IS NOT NULL
  GROUP BY threadId ORDER BY start, threadId`;

type Letter = Pick<PreviewRow, 'messageId' | 'accountId'> & { readonly isApart: number };

/**
 * Returns the conversations that a letter is related to, the one with the oldest letter first. Letters in Drafts, Trash and Spam
 * have conversations of their own but can connect others, so the search continues from them. It stops at other letters, as these
 * already share a conversation with their relatives.
 */
function findRelatedThreads(store: Store, msgId: number, passed: PassedLetters): number[] {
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
