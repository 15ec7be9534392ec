import type { PreviewPageRequest, RowsWanted } from '../../../types/letterLists';
import type { StoredPreview } from '../../../types/messagePreview';
import { orderByTerms, letterOrder } from '../letterOrder';
import type { Store } from '../Store';
import { listLetters } from '../storedPreview';
import { ALL_MAIL_FOLDERS, isOneFolder, LISTED_FOLDERS, IS_SAVED_LETTER } from './allMail';
import { LIMIT_CLAUSE, pageOf } from './page';
import { NOT_REPEATED, REPEATING_FOLDER_FLAGS } from './repeated';

/** Finds reports by their index. With `isReport IS NOT 1`, the query would have to read the letters themselves. */
const WITHOUT_REPORTS = `AND id NOT IN
  (SELECT id FROM Preview INDEXED BY preview_by_date_if_report WHERE isReport = 1)`;

export const getMessages = (store: Store, request: PreviewPageRequest): StoredPreview[] => {
  const { accountId, folderId, offset, count, hideReports } = request;
  const { column } = letterOrder(request);
  const isFolder = isOneFolder(accountId, folderId);
  const index = `preview_by_${isFolder ? `folder_and_${column}` : `${column}_and_folder`}`;
  return listLetters(
    store,
    `SELECT id FROM Preview INDEXED BY ${index} WHERE folderId ${isFolder ? '= @folderId' : `IN ${ALL_MAIL_FOLDERS} AND ${NOT_REPEATED}`}
       ${hideReports ? WITHOUT_REPORTS : ''}
     ORDER BY ${orderByTerms(letterOrder(request))} ${LIMIT_CLAUSE}`,
    { folderId, ...pageOf(offset, count) },
    request,
  );
};

/** Returns the list of saved letters (`IS_SAVED_LETTER`), newest first, including those of removed accounts. */
export const getLocalMessages = (
  store: Store,
  offset?: number,
  count?: number,
  wanted?: RowsWanted,
): StoredPreview[] =>
  listLetters(
    store,
    `SELECT id FROM Preview INDEXED BY preview_by_date_if_local
     WHERE ${IS_SAVED_LETTER} ORDER BY date DESC, id ${LIMIT_CLAUSE}`,
    pageOf(offset, count),
    wanted,
  );

/** Returns the delivery and read receipts that the account has received, newest first. */
export const getReports = (
  store: Store,
  accountId: number,
  offset?: number,
  count?: number,
  wanted?: RowsWanted,
): StoredPreview[] =>
  listLetters(
    store,
    `SELECT id FROM Preview INDEXED BY preview_by_date_if_report
     WHERE isReport = 1 AND accountId = @accountId AND folderId IN ${LISTED_FOLDERS}
       AND ${NOT_REPEATED}
     ORDER BY date DESC, id ${LIMIT_CLAUSE}`,
    { accountId, ...pageOf(offset, count) },
    wanted,
  );

/** Returns the ids of all stored letters to which rules for incoming mail apply when the user runs them on old letters. */
export const getAccountIncomeMsgIds = (store: Store, accountId: number): number[] =>
  store
    .rows<{ id: number }>(
      `SELECT id FROM Preview WHERE folderId IN (SELECT id FROM Folder WHERE accountId = ?)
         AND folderId IN ${ALL_MAIL_FOLDERS} AND ${NOT_REPEATED}
         AND folderId NOT IN (SELECT id FROM Folder WHERE coalesce(flags, 0) & ${REPEATING_FOLDER_FLAGS})
       ORDER BY id`,
      accountId,
    )
    .map(({ id }) => id);
