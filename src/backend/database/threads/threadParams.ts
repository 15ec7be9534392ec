import { FolderFlag, MessageFlag } from '../../../constants';
import { LABEL_FOLDERS, REPEATING_FOLDER_FLAGS } from '../lists/repeated';
import type { Store } from '../Store';

/** The queries for the counters of a conversation read mostly an index, because some conversations have thousands of letters. */

export const IS_SEEN = `coalesce(allFlags, 0) & ${MessageFlag.MessageFlagSeen}`;
const IS_LOCAL = 'coalesce(localMessage, 0) <> 0';

const SENT_FOLDERS = `(SELECT id FROM Folder WHERE flags & ${FolderFlag.FolderFlagSentMail} <> 0)`;

/**
 * SQL condition: the letter is a copy in a Sent folder, which is read from the start. If users write to themselves, this copy
 * must not make the received one count as read. Services with labels are left out, as all copies have the same flags there.
 */
export const IS_SENT_COPY = `(folderId IN ${SENT_FOLDERS} AND folderId NOT IN ${LABEL_FOLDERS})`;

/**
 * The letters of a conversation, with columns that tell copies of a letter from other letters with its Message-ID: copies have
 * the same content (`writing`) and are in different folders (`inFolder`). Senders choose Message-IDs, and must not be able to
 * hide another letter.
 *
 * `writing` is read only where it is needed, as texts are long. Services with labels do not need it: their "all mail" folder has
 * every letter, so `inFolder` is enough to tell different letters apart.
 */
export const COPIES = `SELECT *,
    row_number() OVER (PARTITION BY messageId, writing, folderId ORDER BY date, id) AS inFolder
  FROM (SELECT id, date, messageId, folderId, allFlags, localMessage,
      CASE WHEN messageId <> '' AND folderId NOT IN ${LABEL_FOLDERS}
          AND min(coalesce(folderId, 0)) OVER named <> max(coalesce(folderId, 0)) OVER named
        THEN (SELECT what_is_written("from", subject, plainText) FROM Preview WHERE id = copy.id) END AS writing
    FROM Preview AS copy WHERE threadId = @threadId WINDOW named AS (PARTITION BY messageId))`;
export const SAME_LETTER = "coalesce(nullif(messageId, ''), id), writing, inFolder";

/** Each letter once. It counts as read if one copy is read, as the server marks the other copies only later. */
const LETTERS = `SELECT max(isLocal) AS isLocal, coalesce(max(isSeen) FILTER (WHERE NOT isSentCopy), max(isSeen)) AS isSeen
  FROM (SELECT *, ${IS_SEEN} AS isSeen, ${IS_LOCAL} AS isLocal, ${IS_SENT_COPY} AS isSentCopy FROM (${COPIES}))
  GROUP BY ${SAME_LETTER}`;

const REPEATING_FOLDERS = `(SELECT id FROM Folder WHERE flags & ${REPEATING_FOLDER_FLAGS} <> 0)`;

/**
 * The newest letter of a conversation. On services with labels, its copy in Sent is preferred, because lists name the recipients
 * only for letters in Sent.
 */
const LAST = `FROM Preview WHERE threadId = @threadId
  ORDER BY date DESC, folderId IN ${REPEATING_FOLDERS}, ${IS_SENT_COPY}, folderId IN ${SENT_FOLDERS} DESC,
    ${IS_SEEN} DESC, id DESC LIMIT 1`;

const COUNTERS = `(threadLength, unread, localMessagesCount) =
    (SELECT count(*), coalesce(sum(isSeen = 0), 0), coalesce(sum(isLocal), 0) FROM (${LETTERS})),
  endId = coalesce((SELECT id ${LAST}), endId),
  latestUpdate = coalesce((SELECT date ${LAST}), latestUpdate)`;

/** Updates the counters of a conversation, and returns its number of letters. Does not delete a conversation without letters. */
export const countThread = (store: Store, threadId: number): number =>
  store.row<{ threadLength: number }>(
    `UPDATE Thread SET ${COUNTERS} WHERE id = @threadId RETURNING threadLength`,
    { threadId },
  )?.threadLength ?? 0;

/** Updates the counters of all conversations. */
export const COUNT_THREADS = `UPDATE Thread SET ${COUNTERS.replaceAll('@threadId', 'Thread.id')}`;

export const updateThreadParamsById = (store: Store, threadId: number): void =>
  void countThread(store, threadId);

/** Call this when a letter of the conversation becomes read or unread. */
export function updateUreadCount(store: Store, threadId: number): void {
  store.run(
    `UPDATE Thread SET unread = (SELECT count(*) FROM (${LETTERS}) WHERE isSeen = 0) WHERE id = @threadId`,
    { threadId },
  );
}

/** Updates and returns the number of letters in the conversation that are stored only on this device. */
export const updateLocalCount = (store: Store, threadId: number): number =>
  store.row<{ localMessagesCount: number }>(
    `UPDATE Thread SET localMessagesCount = (SELECT count(*) FROM Preview WHERE threadId = @threadId AND ${IS_LOCAL})
     WHERE id = @threadId RETURNING localMessagesCount`,
    { threadId },
  )?.localMessagesCount ?? 0;
