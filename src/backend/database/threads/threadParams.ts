import { FolderFlag, MessageFlag } from '../../../constants';
import { LABELS } from '../lists/repeated';
import type { Store } from '../Store';

/** The counters of a thread are mostly told by an index alone: some conversations have thousands of letters. */

export const IS_SEEN = `coalesce(allFlags, 0) & ${MessageFlag.MessageFlagSeen}`;
const IS_LOCAL = 'coalesce(localMessage, 0) <> 0';

/** What somebody has written to himself lies among the sent letters, too, where it was read from the beginning. */
export const IS_SENT_COPY = `(folderId IN (SELECT id FROM Folder WHERE flags & ${FolderFlag.FolderFlagSentMail} <> 0)
  AND folderId NOT IN ${LABELS})`;

/**
 * Copies of a letter lie in several folders. What shares its Message-ID with another in the same folder is a letter of its
 * own: senders choose the Message-ID, and nobody's letter may hide another one. So is what says something else, but for
 * services with labels, where a folder has them all. Texts are long: they are read only where folders differ.
 */
export const COPIES = `SELECT *,
    row_number() OVER (PARTITION BY messageId, writing, folderId ORDER BY date, id) AS inFolder
  FROM (SELECT id, date, messageId, folderId, allFlags, localMessage,
      CASE WHEN messageId <> '' AND folderId NOT IN ${LABELS}
          AND min(coalesce(folderId, 0)) OVER named <> max(coalesce(folderId, 0)) OVER named
        THEN (SELECT what_is_written("from", subject, plainText) FROM Preview WHERE id = copy.id) END AS writing
    FROM Preview AS copy WHERE threadId = @threadId WINDOW named AS (PARTITION BY messageId))`;
export const SAME_LETTER = "coalesce(nullif(messageId, ''), id), writing, inFolder";

/** Each letter once. One copy that was read is enough: the server marks the others only later. */
const LETTERS = `SELECT max(isLocal) AS isLocal, coalesce(max(isSeen) FILTER (WHERE NOT isSentCopy), max(isSeen)) AS isSeen
  FROM (SELECT *, ${IS_SEEN} AS isSeen, ${IS_LOCAL} AS isLocal, ${IS_SENT_COPY} AS isSentCopy FROM (${COPIES}))
  GROUP BY ${SAME_LETTER}`;

const LAST = `FROM Preview WHERE threadId = @threadId
  ORDER BY date DESC, ${IS_SENT_COPY}, ${IS_SEEN} DESC, id DESC LIMIT 1`;

const COUNTERS = `(threadLength, unread, localMessagesCount) =
    (SELECT count(*), coalesce(sum(isSeen = 0), 0), coalesce(sum(isLocal), 0) FROM (${LETTERS})),
  endId = coalesce((SELECT id ${LAST}), endId),
  latestUpdate = coalesce((SELECT date ${LAST}), latestUpdate)`;

/** Brings the thread's row in line with its letters; gives their number. A thread without letters keeps its row. */
export const countThread = (store: Store, threadId: number): number =>
  store.row<{ threadLength: number }>(
    `UPDATE Thread SET ${COUNTERS} WHERE id = @threadId RETURNING threadLength`,
    { threadId },
  )?.threadLength ?? 0;

/** The statement that does so with all threads. */
export const COUNT_THREADS = `UPDATE Thread SET ${COUNTERS.replaceAll('@threadId', 'Thread.id')}`;

export const updateThreadParamsById = (store: Store, threadId: number): void =>
  void countThread(store, threadId);

/** To be called when a letter of the thread became read or unread. */
export function updateUreadCount(store: Store, threadId: number): void {
  store.run(
    `UPDATE Thread SET unread = (SELECT count(*) FROM (${LETTERS}) WHERE isSeen = 0) WHERE id = @threadId`,
    { threadId },
  );
}

/** Counts the thread's letters that are kept only here; gives their number. */
export const updateLocalCount = (store: Store, threadId: number): number =>
  store.row<{ localMessagesCount: number }>(
    `UPDATE Thread SET localMessagesCount = (SELECT count(*) FROM Preview WHERE threadId = @threadId AND ${IS_LOCAL})
     WHERE id = @threadId RETURNING localMessagesCount`,
    { threadId },
  )?.localMessagesCount ?? 0;
