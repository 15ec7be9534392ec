import { MessageFlag } from '../../../constants';
import type { Store } from '../Store';

/** The counters of a thread are told by an index alone: some conversations have thousands of letters. */

export const IS_SEEN = `coalesce(allFlags, 0) & ${MessageFlag.MessageFlagSeen}`;
const IS_LOCAL = 'coalesce(localMessage, 0) <> 0';

/**
 * Copies of a letter lie in several folders. What shares its Message-ID with another in the same folder is a letter of its
 * own: senders choose the Message-ID, and nobody's letter may hide another one.
 */
export const COPIES = `SELECT id, date, messageId, allFlags, localMessage,
    row_number() OVER (PARTITION BY messageId, folderId ORDER BY date, id) AS inFolder
  FROM Preview WHERE threadId = @threadId`;
export const SAME_LETTER = "coalesce(nullif(messageId, ''), id), inFolder";

const COUNTED = {
  /** Every row, the copies of a letter in several folders too. */
  copies: `SELECT ${IS_SEEN} AS isSeen, ${IS_LOCAL} AS isLocal FROM Preview WHERE threadId = @threadId`,
  /** Each letter once. One copy that was read is enough: the server marks the others only later. */
  letters: `SELECT max(${IS_SEEN}) AS isSeen, max(${IS_LOCAL}) AS isLocal FROM (${COPIES})
    GROUP BY ${SAME_LETTER}`,
} as const;

const LAST = `FROM Preview WHERE threadId = @threadId ORDER BY date DESC, ${IS_SEEN} DESC, id DESC LIMIT 1`;

/** Brings the thread's row in line with its letters; gives their number. A thread without letters keeps its row. */
export const countThread = (store: Store, threadId: number, counted: keyof typeof COUNTED): number =>
  store.row<{ threadLength: number }>(
    `UPDATE Thread SET
       (threadLength, unread, localMessagesCount) =
         (SELECT count(*), coalesce(sum(isSeen = 0), 0), coalesce(sum(isLocal), 0) FROM (${COUNTED[counted]})),
       endId = coalesce((SELECT id ${LAST}), endId),
       latestUpdate = coalesce((SELECT date ${LAST}), latestUpdate)
     WHERE id = @threadId RETURNING threadLength`,
    { threadId },
  )?.threadLength ?? 0;

export const updateThreadParamsById = (store: Store, threadId: number): void =>
  void countThread(store, threadId, 'copies');

/** To be called when a letter of the thread became read or unread. */
export function updateUreadCount(store: Store, threadId: number): void {
  store.run(
    `UPDATE Thread SET unread = (SELECT count(*) FROM (${COUNTED.letters}) WHERE isSeen = 0) WHERE id = @threadId`,
    { threadId },
  );
}

/** Counts the thread's letters that are kept only here; gives their number. */
export const updateLocalCount = (store: Store, threadId: number): number =>
  store.row<{ localMessagesCount: number }>(
    `UPDATE Thread SET localMessagesCount = (SELECT count(*) FROM (${COUNTED.copies}) WHERE isLocal)
     WHERE id = @threadId RETURNING localMessagesCount`,
    { threadId },
  )?.localMessagesCount ?? 0;
