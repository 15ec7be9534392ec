import type { PreviewPageRequest } from '../../../types/letterLists';
import type { PreviewRow, StoredPreview } from '../../../types/messagePreview';
import { letterOrder } from '../letterOrder';
import { LISTED } from '../statements';
import type { Store } from '../Store';
import { asStored } from '../storedPreview';
import { ALL_MAIL, isOneFolder, LISTED_FOLDERS } from './allMail';
import { PAGE, pageOf } from './page';

/**
 * Reads the letters that a query finds, in its order. The queries tell by indexes alone which letters stand on a page.
 * Letters of one date stand in the order of their ids, so that no page repeats or skips one.
 */
export function readLetters(store: Store, query: string, values: object): StoredPreview[] {
  const ids = store.rows<{ id: number }>(query, values).map(({ id }) => id);
  const rows = store.rows<PreviewRow>(`SELECT * FROM Preview WHERE id ${LISTED}`, JSON.stringify(ids));
  const letters = new Map(rows.map((row) => [row.id, row]));
  return ids.flatMap((id) => {
    const letter = letters.get(id);
    return letter ? asStored(store, letter) : [];
  });
}

export const getMessages = (store: Store, request: PreviewPageRequest): StoredPreview[] => {
  const { accountId, folderId, offset, count } = request;
  const { column, direction } = letterOrder(request);
  const isFolder = isOneFolder(accountId, folderId);
  const index = `preview_by_${isFolder ? `folder_and_${column}` : `${column}_and_folder`}`;
  return readLetters(
    store,
    `SELECT id FROM Preview INDEXED BY ${index} WHERE folderId ${isFolder ? '= @folderId' : `IN ${ALL_MAIL}`}
     ORDER BY "${column}" ${direction}, id ${PAGE}`,
    { folderId, ...pageOf(offset, count) },
  );
};

/** The letters that are kept only here, newest first; those of removed accounts too. */
export const getLocalMessages = (store: Store, offset?: number, count?: number): StoredPreview[] =>
  readLetters(
    store,
    `SELECT id FROM Preview INDEXED BY preview_by_date_if_local
     WHERE localMessage = 1 AND folderId IN ${LISTED_FOLDERS} ORDER BY date DESC, id ${PAGE}`,
    pageOf(offset, count),
  );

/** Delivery and read reports that the account has received, newest first. */
export const getReports = (
  store: Store,
  accountId: number,
  offset?: number,
  count?: number,
): StoredPreview[] =>
  readLetters(
    store,
    `SELECT id FROM Preview INDEXED BY preview_by_date_if_report
     WHERE isReport = 1 AND accountId = @accountId AND folderId IN ${LISTED_FOLDERS}
     ORDER BY date DESC, id ${PAGE}`,
    { accountId, ...pageOf(offset, count) },
  );

/** The letters that rules for incoming mail are applied to. */
export const getAccountIncomeMsgIds = (store: Store, accountId: number): number[] =>
  store
    .rows<{ id: number }>(
      `SELECT id FROM Preview WHERE folderId IN (SELECT id FROM Folder WHERE accountId = ?)
         AND folderId IN ${ALL_MAIL} ORDER BY id`,
      accountId,
    )
    .map(({ id }) => id);
