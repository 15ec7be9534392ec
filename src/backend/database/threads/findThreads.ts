import { FolderFlag } from '../../../constants';
import type { ThreadCopy } from '../../../types/letterLists';
import type { PreviewRow, StoredPreview } from '../../../types/messagePreview';
import type { Store } from '../Store';
import { IN_JSON_LIST } from '../statements';
import { listLetters, readLetters } from '../storedPreview';
import { COPIES, IS_SEEN, IS_SENT_COPY, SAME_LETTER } from './threadParams';

/** Flags of Drafts, Trash and Spam. Each letter in these folders has a conversation of its own, apart from related letters. */
export const SEPARATE_FOLDER_FLAGS =
  FolderFlag.FolderFlagDrafts | FolderFlag.FolderFlagTrash | FolderFlag.FolderFlagSpam;

type ThreadMessage = Pick<
  PreviewRow,
  'id' | 'date' | 'messageId' | 'inReplyTo' | 'folderId' | 'UID' | 'accountId' | 'threadId' | 'localMessage'
>;

/**
 * Finds the letters of an account that are connected with a Message-ID through their References headers, oldest first. Letters in
 * Drafts, Trash and Spam can connect others, but are not returned.
 *
 * CROSS JOIN fixes the join order, or else SQLite would read all letters of the account.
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
  WHERE coalesce(folder.flags, 0) & ${SEPARATE_FOLDER_FLAGS} = 0
  ORDER BY letter.date, letter.id`;

export const buildThreadByIdAndAccount = (
  store: Store,
  messageId: string,
  accountId: number,
  withThreadId: boolean,
): ThreadMessage[] => store.rows<ThreadMessage>(CONVERSATION, { messageId, accountId, withThreadId });

/** Selects one copy of each letter: a copy in Sent only if there is no other, and preferably one that is read. */
const EACH_LETTER = `
  SELECT id FROM (
    SELECT id, date, row_number() OVER (
        PARTITION BY ${SAME_LETTER} ORDER BY ${IS_SENT_COPY}, ${IS_SEEN} DESC, date, id
      ) AS copy
    FROM (${COPIES})
  ) WHERE copy = 1 ORDER BY date, id`;

/** Returns the letters of a conversation, oldest first. A letter with copies in several folders is returned once. */
export const getThreadById = (store: Store, threadId: number): StoredPreview[] =>
  readLetters(store, EACH_LETTER, { threadId });

/**
 * Returns all letters of the conversations, including all copies, for actions on them. Texts are left out. `chainLength` is the
 * number of letters in the conversation.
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
        `SELECT id, threadLength AS length FROM Thread WHERE id ${IN_JSON_LIST}`,
        threads,
      )
      .map(({ id, length }) => [id, length]),
  );
  return letters.map((letter) => ({ ...letter, chainLength: lengths.get(letter.threadId ?? 0) ?? 0 }));
}
