import type { PreviewRow } from '../../../types/messagePreview';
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

/** As `threadMessage`, but leaves the counting to the caller, who may have more letters for the thread. */
export function findThread(store: Store, msgId: number): number {
  const related = mergeThreads(store, findRelatedThreads(store, msgId));
  if (related !== undefined) joinThread(store, msgId, related);
  const threadId = related ?? openThread(store, msgId);
  addLinksOf(store, threadId, readThreaded(store, [msgId]));
  return threadId;
}

const isApart = (letter: string) =>
  `coalesce((SELECT flags FROM Folder WHERE id = ${letter}.folderId), 0) & ${FOLDERS_APART} <> 0`;

/**
 * The threads of the letters next to a Message-ID, that with the earliest letter first. What lies behind those letters
 * is in their threads already, so the walk goes on only through the letter itself and those that stand alone in Drafts, Trash
 * and Spam: a conversation of thousands costs no more than a short one, also when all have one Message-ID.
 */
const RELATED = `
  WITH RECURSIVE near (id, leadsOn) AS (
    SELECT id, id = @id OR ${isApart('Preview')} FROM Preview INDEXED BY preview_by_messageid
    WHERE messageId = @messageId AND accountId = @accountId
    UNION
    SELECT reply.id, ${isApart('reply')} FROM near
      CROSS JOIN Preview AS letter ON letter.id = near.id
      CROSS JOIN "References" AS link ON link.refMessageId = letter.messageId
      CROSS JOIN Preview AS reply ON reply.id = link.previewId
    WHERE near.leadsOn AND reply.accountId = @accountId AND reply.threadId IS NOT NULL
    UNION
    SELECT answered.id, ${isApart('answered')} FROM near
      CROSS JOIN "References" AS link ON link.previewId = near.id
      CROSS JOIN Preview AS answered INDEXED BY preview_by_messageid ON answered.messageId = link.refMessageId
    WHERE near.leadsOn AND answered.accountId = @accountId AND answered.threadId IS NOT NULL
  )
  SELECT letter.threadId, (SELECT min(date) FROM Preview WHERE threadId = letter.threadId) AS start
  FROM near CROSS JOIN Preview AS letter ON letter.id = near.id
  WHERE letter.threadId IS NOT NULL AND NOT ${isApart('letter')}
  GROUP BY letter.threadId ORDER BY start, letter.threadId`;

type Letter = Pick<PreviewRow, 'id' | 'messageId' | 'accountId'> & { readonly isApart: number };

function findRelatedThreads(store: Store, msgId: number): number[] {
  const letter = store.row<Letter>(
    `SELECT id, messageId, accountId, ${isApart('Preview')} AS isApart FROM Preview WHERE id = ?`,
    msgId,
  );
  if (!letter?.messageId || letter.isApart) return [];
  return store.rows<{ threadId: number }>(RELATED, letter).map(({ threadId }) => threadId);
}
