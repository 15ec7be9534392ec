/*
 * Counts conversations, letters and reports, for one folder or across folders. The functions put
 * together SQL from shared conditions and run it through `count`; `getMailCounts` gathers the
 * letter and report counts of an account in one result. Nothing is cached, so each call queries
 * the database again. One folder is counted only if both the account id and the folder id are
 * given and not 0; otherwise the result is for all mail.
 */
import { FolderFlag, MessageFlag } from '../../../constants/mailFlags';
import type { MailCounts } from '../../../types/mailResults';
import type { Store } from '../Store';
import {
  ALL_MAIL_FOLDERS,
  isOneFolder,
  LISTED_FOLDERS,
  LISTED_ONCE,
  IS_SAVED_LETTER,
  WITH_SAVED,
} from './allMail';
import { NOT_REPEATED } from './repeated';

/** Total and unread counts of all lists. The queries read only indexes, never the letters themselves. */

const UNREAD = `allFlags & ${MessageFlag.MessageFlagSeen} = 0`;

/**
 * Unlike count(*), sum() gives NULL when no row matches, which becomes 0 here.
 */
const count = (store: Store, query: string, values: object = {}): number =>
  store.row<{ total: number | null }>(query, values)?.total ?? 0;

/** `_hideReports` has no effect: reports (delivery and read receipts) are never part of a conversation. */
export const getThreadsCount = (
  store: Store,
  _hideReports?: boolean,
  accountId?: number,
  folderId?: number,
): number =>
  isOneFolder(accountId, folderId)
    ? count(
        store,
        `SELECT count(*) AS total FROM ThreadByFolder AS link WHERE folderId = @folderId
           AND EXISTS (SELECT 1 FROM Preview WHERE threadId = link.threadId)`,
        { folderId },
      )
    : count(
        store,
        `SELECT count(*) AS total FROM ThreadByFolder AS link WHERE folderId IN ${ALL_MAIL_FOLDERS} AND ${LISTED_ONCE}`,
      );

/**
 * Adds up unread letters, not conversations: one with `unread` = 3 adds 3, wherever those letters
 * are. For all mail, CROSS JOIN makes SQLite start from the unread conversations, and the plus
 * sign keeps it from using an index for the folder condition. `LISTED_ONCE` stops a conversation
 * with several labels from adding its number for each label.
 */
export const getThreadsUnread = (store: Store, accountId?: number, folderId?: number): number =>
  isOneFolder(accountId, folderId)
    ? count(
        store,
        `SELECT sum(unread) AS total FROM Thread INDEXED BY thread_by_unread
         WHERE unread <> 0 AND id IN (SELECT threadId FROM ThreadByFolder WHERE folderId = @folderId)`,
        { folderId },
      )
    : count(
        store,
        `SELECT sum(unread) AS total FROM Thread INDEXED BY thread_by_unread
           CROSS JOIN ThreadByFolder AS link INDEXED BY threadbyfolder_by_thread_and_folder
             ON link.threadId = Thread.id
         WHERE unread <> 0 AND +link.folderId IN ${ALL_MAIL_FOLDERS} AND ${LISTED_ONCE}`,
      );

/**
 * INDEXED BY makes the query fail if the index is missing or cannot serve it, so change conditions
 * and indexes together.
 */
export const getLocalThreadsCount = (store: Store): number =>
  count(store, `SELECT count(*) AS total FROM Thread INDEXED BY thread_by_date_if_local WHERE ${WITH_SAVED}`);

/**
 * Without `isUnread`, read and unread letters are both counted.
 */
interface CountedLetters {
  readonly accountId?: number;
  readonly folderId?: number;
  readonly hideReports?: boolean;
  readonly isUnread?: boolean;
}

/**
 * `IS NOT 1` also keeps letters whose `isReport` is NULL, which `<> 1` would drop. Repeated
 * letters are left out for all mail only; a single folder counts each of its rows.
 */
const countLetters = (store: Store, { accountId, folderId, hideReports, isUnread }: CountedLetters): number =>
  count(
    store,
    `SELECT count(*) AS total FROM Preview INDEXED BY ${isUnread ? 'preview_by_folder_if_unread' : 'preview_by_folder_and_date'}
     WHERE folderId ${isOneFolder(accountId, folderId) ? '= @folderId' : `IN ${ALL_MAIL_FOLDERS} AND ${NOT_REPEATED}`}
       ${hideReports ? 'AND isReport IS NOT 1' : ''} ${isUnread ? `AND ${UNREAD}` : ''}`,
    { folderId },
  );

export const getMessagesCount = (
  store: Store,
  hideReports?: boolean,
  accountId?: number,
  folderId?: number,
): number => countLetters(store, { accountId, folderId, hideReports });

/**
 * Takes `hideReports` last, whereas `getMessagesCount` takes it first after the store.
 */
export const getMessagesUnread = (
  store: Store,
  accountId?: number,
  folderId?: number,
  hideReports?: boolean,
): number => countLetters(store, { accountId, folderId, hideReports, isUnread: true });

/**
 * Covers all accounts, removed ones included.
 */
export const getLocalMessagesCount = (store: Store): number =>
  count(
    store,
    `SELECT count(*) AS total FROM Preview INDEXED BY preview_by_date_if_local
     WHERE ${IS_SAVED_LETTER}`,
  );

/**
 * Ends inside the WHERE clause, so that `getReportsUnread` can append a condition.
 */
const REPORTS = `SELECT count(*) AS total FROM Preview INDEXED BY preview_by_date_if_report
  WHERE isReport = 1 AND accountId = @accountId AND folderId IN ${LISTED_FOLDERS} AND ${NOT_REPEATED}`;

export const getReportsCount = (store: Store, accountId: number): number =>
  count(store, REPORTS, { accountId });

export const getReportsUnread = (store: Store, accountId: number): number =>
  count(store, `${REPORTS} AND ${UNREAD}`, { accountId });

/**
 * Returns the counts for each folder of an account, and for the lists without a folder: all mail, saved letters and reports
 * (delivery and read receipts). The trash shows reports even with `hideReports`, so they are counted there.
 */
export function getMailCounts(store: Store, accountId: number, hideReports: boolean): MailCounts {
  // `isTrash` is the flag's bit or 0, so test only whether it is 0.
  const folders = store.rows<{ id: number; isTrash: number }>(
    `SELECT id, coalesce(flags, 0) & ${FolderFlag.FolderFlagTrash} AS isTrash FROM Folder WHERE accountId = ?`,
    accountId,
  );
  // Runs two queries for each place, so the work grows with the number of folders.
  const countsOf = (place: CountedLetters) => ({
    total: countLetters(store, place),
    unread: countLetters(store, { ...place, isUnread: true }),
  });
  // Only `folders` and `reports` are limited to the account. `allMail` passes no ids and so covers
  // all active accounts. With `hideReports` set, a trash folder gets `true && !isTrash`, which is
  // false, and its reports are counted.
  return {
    folders: Object.fromEntries(
      folders.map(({ id: folderId, isTrash }) => [
        folderId,
        countsOf({ accountId, folderId, hideReports: hideReports && !isTrash }),
      ]),
    ),
    allMail: countsOf({ hideReports }),
    saved: { total: getLocalMessagesCount(store), unread: 0 },
    reports: { total: getReportsCount(store, accountId), unread: getReportsUnread(store, accountId) },
  };
}
