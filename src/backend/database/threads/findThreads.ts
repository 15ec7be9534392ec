import { FolderFlag } from '../../../constants';
import type { ThreadCopy } from '../../../types/letterLists';
import type { PreviewRow, StoredPreview } from '../../../types/messagePreview';
import type { Store } from '../Store';
import { LISTED } from '../statements';
import { listLetters, readLetters } from '../storedPreview';
import { COPIES, IS_SEEN, IS_SENT_COPY, SAME_LETTER } from './threadParams';

/** Letters in these folders stand alone: a conversation does not show them. */
export const FOLDERS_APART =
  FolderFlag.FolderFlagDrafts | FolderFlag.FolderFlagTrash | FolderFlag.FolderFlagSpam;

type ThreadMessage = Pick<
  PreviewRow,
  'id' | 'date' | 'messageId' | 'inReplyTo' | 'folderId' | 'UID' | 'accountId' | 'threadId' | 'localMessage'
>;

/**
 * The letters of an account that hang together with a Message-ID through their References headers, earliest first.
 * The walk passes through letters in Drafts, Trash and Spam but leaves them out of its answer.
 *
 * Each step leads from what was found to the next letters: left to itself, the database would read the whole account.
 */
const CONVERSATION = `
  WITH RECURSIVE found (id) AS (
    SELECT id FROM Preview INDEXED BY preview_by_messageid
    WHERE messageId = @messageId AND accountId = @accountId
    UNION
    SELECT reply.id FROM found
      CROSS JOIN Preview AS letter ON letter.id = found.id
      CROSS JOIN "References" AS link ON link.refMessageId = letter.messageId
      CROSS JOIN Preview AS reply ON reply.id = link.previewId
    WHERE reply.accountId = @accountId AND (@withThreadId = 0 OR reply.threadId IS NOT NULL)
    UNION
    SELECT answered.id FROM found
      CROSS JOIN "References" AS link ON link.previewId = found.id
      CROSS JOIN Preview AS answered INDEXED BY preview_by_messageid ON answered.messageId = link.refMessageId
    WHERE answered.accountId = @accountId AND (@withThreadId = 0 OR answered.threadId IS NOT NULL)
  )
  SELECT letter.id, letter.date, letter.messageId, letter.inReplyTo, letter.folderId, letter.UID,
    letter.accountId, letter.threadId, letter.localMessage
  FROM found
    CROSS JOIN Preview AS letter ON letter.id = found.id
    LEFT JOIN Folder AS folder ON folder.id = letter.folderId
  WHERE coalesce(folder.flags, 0) & ${FOLDERS_APART} = 0
  ORDER BY letter.date, letter.id`;

export const buildThreadByIdAndAccount = (
  store: Store,
  messageId: string,
  accountId: number,
  withThreadId: boolean,
): ThreadMessage[] => store.rows<ThreadMessage>(CONVERSATION, { messageId, accountId, withThreadId });

/** Of the copies that a letter has in several folders, one that was read goes first. */
const EACH_LETTER = `
  SELECT id FROM (
    SELECT id, date, row_number() OVER (
        PARTITION BY ${SAME_LETTER} ORDER BY ${IS_SENT_COPY}, ${IS_SEEN} DESC, date, id
      ) AS copy
    FROM (${COPIES})
  ) WHERE copy = 1 ORDER BY date, id`;

/** The letters of a thread, earliest first; a letter with copies in several folders once. */
export const getThreadById = (store: Store, threadId: number): StoredPreview[] =>
  readLetters(store, EACH_LETTER, { threadId });

/**
 * What an action on conversations is for: all their letters with all copies, and of each little more than where it is. They come
 * with the number of letters that their conversation has.
 */
export function getCopiesOfThreads(store: Store, threadIds: readonly number[]): ThreadCopy[] {
  const threads = JSON.stringify(threadIds);
  const letters = listLetters(
    store,
    `SELECT id FROM Preview INDEXED BY preview_by_thread_counts
     WHERE threadId IN (SELECT value FROM json_each(@threads)) ORDER BY threadId, date, id`,
    { threads },
    { isBrief: true },
  );
  const lengths = new Map(
    store
      .rows<{ id: number; length: number }>(
        `SELECT id, threadLength AS length FROM Thread WHERE id ${LISTED}`,
        threads,
      )
      .map(({ id, length }) => [id, length]),
  );
  return letters.map((letter) => ({ ...letter, chainLength: lengths.get(letter.threadId ?? 0) ?? 0 }));
}
