import type { PreviewPageRequest, RowsWanted, ThreadPreview } from '../../../types/letterLists';
import type { PreviewRow } from '../../../types/messagePreview';
import { orderByTerms, letterOrder, type LetterSortOrder } from '../letterOrder';
import { IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';
import { toStoredPreviews, BRIEF_COLUMNS, BRIEF_LETTERS, shownText } from '../storedPreview';
import { ALL_MAIL_FOLDERS, isOneFolder, LISTED_ONCE, WITH_SAVED } from './allMail';
import { LIMIT_CLAUSE, pageOf } from './page';

/** Columns that the row of a conversation takes from its last letter. */
const FROM_LETTER = [
  'sender',
  'from',
  'replyTo',
  'to',
  'cc',
  'bcc',
  'messageId',
  'inReplyTo',
  'folderId',
  'accountId',
  'UID',
  'tag',
  'allFlags',
  'isSigned',
  'verifyStatus',
  'signingTime',
  'verifyTime',
  'isEncrypted',
  'decryptStatus',
  'containAttachments',
  'signerCert',
  'enableDeliveryReport',
  'enableReadReport',
  'recipientsOfDeliveryReport',
  'recipientsOfReadReport',
  'sendReadReceipt',
  'attachesInfo',
  'localMessage',
] as const satisfies (keyof PreviewRow)[];

/** Column with the number of letters in a conversation: all letters, or only those kept on this device. */
type Length = 'threadLength' | 'localMessagesCount';

const rowsWith = (length: Length) => `
  SELECT thread.id AS threadId, letter.id, thread.latestUpdate AS date, thread.subject,
    ${FROM_LETTER.map((column) => `letter."${column}"`).join(', ')},
    ${shownText('letter')}, letter.messageId AS firstMessageId, thread.${length} AS chainLength,
    thread.unread AS chainUnread
  FROM Thread AS thread LEFT JOIN Preview AS letter ON letter.id = thread.endId
  WHERE thread.id ${IN_JSON_LIST}`;

/** Query for `isBrief` requests. Reads letters mostly from an index, which skips their long texts. */
const briefRowsWith = (length: Length) => `
  SELECT thread.id AS threadId, thread.${length} AS chainLength, thread.unread AS chainUnread, ${BRIEF_COLUMNS}
  FROM Thread AS thread JOIN ${BRIEF_LETTERS} ON letter.threadId = thread.id AND letter.id = thread.endId
  WHERE thread.id ${IN_JSON_LIST}`;

/** Reads the conversations that a query finds, in its order. The query may find a conversation twice, in two folders. */
function readThreads(
  store: Store,
  query: string,
  values: object,
  wanted: RowsWanted = {},
  length: Length = 'threadLength',
): ThreadPreview[] {
  const found = store.rows<{ id: number }>(query, values).map(({ id }) => id);
  const only = wanted.threadIds && new Set(wanted.threadIds);
  const ids = only ? found.filter((id) => only.has(id)) : found;
  const read = store.rows<PreviewRow>(
    (wanted.isBrief ? briefRowsWith : rowsWith)(length),
    JSON.stringify(ids),
  );
  const rows = toStoredPreviews(store, read, wanted);
  const threads = new Map(rows.map((thread) => [thread.threadId, thread as unknown as ThreadPreview]));
  return ids.flatMap((id) => threads.get(id) ?? []);
}

const IN_FOLDER = '(SELECT threadId FROM ThreadByFolder WHERE folderId = @folderId)';

/**
 * "All mail" lists a conversation once for each of its folders, but only once if the mail service has labels (`LISTED_ONCE`). The
 * unary plus keeps SQLite from looking up every folder for every conversation.
 */
const BY_FOLDER = `CROSS JOIN ThreadByFolder AS link INDEXED BY threadbyfolder_by_thread_and_folder
    ON link.threadId = Thread.id
  WHERE +link.folderId IN ${ALL_MAIL_FOLDERS} AND ${LISTED_ONCE}`;

const byDate = (isFolder: boolean, { direction }: LetterSortOrder): string =>
  `SELECT Thread.id FROM Thread INDEXED BY thread_by_date
   ${isFolder ? `WHERE id IN ${IN_FOLDER}` : BY_FOLDER}
   ORDER BY latestUpdate ${direction}, Thread.id`;

const byLastLetter = (isFolder: boolean, order: LetterSortOrder): string =>
  `SELECT Thread.id FROM Preview AS letter INDEXED BY preview_by_${order.column}_${order.direction.toLowerCase()}
     CROSS JOIN Thread INDEXED BY thread_by_endid ON Thread.endId = letter.id
   ${isFolder ? `WHERE letter.id IN (SELECT endId FROM Thread WHERE id IN ${IN_FOLDER})` : BY_FOLDER}
   ORDER BY ${orderByTerms(order, 'letter.')}`;

export const getThreads = (store: Store, request: PreviewPageRequest): ThreadPreview[] => {
  const { accountId, folderId, offset, count, orderField = 'dateDataKey' } = request;
  const find = orderField === 'dateDataKey' ? byDate : byLastLetter;
  return readThreads(
    store,
    `${find(isOneFolder(accountId, folderId), letterOrder(request))} ${LIMIT_CLAUSE}`,
    { folderId, ...pageOf(offset, count) },
    request,
  );
};

/** Returns conversations with a saved letter (`IS_SAVED_LETTER`), newest first. */
export const getLocalThreads = (
  store: Store,
  _hideReports?: boolean,
  offset?: number,
  count?: number,
  wanted?: RowsWanted,
): ThreadPreview[] =>
  readThreads(
    store,
    `SELECT id FROM Thread INDEXED BY thread_by_date_if_local WHERE ${WITH_SAVED}
       ORDER BY latestUpdate DESC, id ${LIMIT_CLAUSE}`,
    pageOf(offset, count),
    wanted,
    'localMessagesCount',
  );
