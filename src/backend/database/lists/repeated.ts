import { FolderFlag, NOT_IN_ALL_MAIL } from '../../../constants/mailFlags';
import type { Store } from '../Store';
import { dropTriggers, hasTriggers, renewTriggers } from '../triggers';

/**
 * Mail services with labels show a letter in the folder of each label, and again in the folder with all mail. `RepeatedPreview`
 * holds the superfluous copies, which lists, counts and searches across folders leave out. Triggers keep it up to date, so that
 * no list has to search for copies.
 */
export const NOT_REPEATED = 'id NOT IN (SELECT previewId FROM RepeatedPreview)';

const { FolderFlagAllMail, FolderFlagStarred, FolderFlagImportant } = FolderFlag;
const IS_ALL_MAIL = `coalesce(flags, 0) & ${FolderFlagAllMail} <> 0`;

/** Flags of folders that only repeat letters of other folders. */
export const REPEATING_FOLDER_FLAGS = FolderFlagAllMail | FolderFlagStarred | FolderFlagImportant;

/** All folders of accounts with labels. Such an account is recognized by its "all mail" folder. */
export const LABEL_FOLDERS = `(SELECT id FROM Folder WHERE accountId IN (SELECT accountId FROM Folder WHERE ${IS_ALL_MAIL}))`;

/**
 * Rank of a copy by its folder. The copy with the lowest rank is listed; the one in the folder with all mail only if there is no
 * other.
 */
const RANK = `CASE WHEN ${IS_ALL_MAIL} THEN 3 WHEN coalesce(flags, 0) & ${REPEATING_FOLDER_FLAGS} THEN 2
  WHEN coalesce(flags, 0) & ${NOT_IN_ALL_MAIL} THEN 1 ELSE 0 END`;

/**
 * Marks copies: letters of an account with the same Message-ID and date in different folders. Letters in one folder are never copies of each
 * other. They are different letters with the same Message-ID, as senders may choose any.
 */
const repeatedAmong = (letters: string) => `
  INSERT OR IGNORE INTO RepeatedPreview (previewId)
  SELECT id FROM (
    SELECT id, row_number() OVER (PARTITION BY accountId, messageId, date, inFolder ORDER BY standing, id) AS place FROM (
      SELECT letter.id, letter.accountId, messageId, date, ${RANK} AS standing,
        row_number() OVER (PARTITION BY messageId, date, folderId ORDER BY letter.id) AS inFolder
      FROM Preview AS letter CROSS JOIN Folder ON Folder.id = letter.folderId
      WHERE ${letters} AND letter.messageId <> ''))
  WHERE place > 1;`;

const hasLabels = (accountId: string) =>
  `EXISTS (SELECT 1 FROM Folder WHERE accountId = ${accountId} AND ${IS_ALL_MAIL})`;

/** The unary plus keeps SQLite from using any index but the one on `messageId`. */
const sameAs = (row: 'new' | 'old') =>
  `letter.messageId = ${row}.messageId AND +letter.accountId = ${row}.accountId AND +letter.date IS ${row}.date`;

/**
 * Returns SQL that finds out again which of `letters` are superfluous copies. It deletes their old marks, and sets new ones only
 * if the account has labels: other accounts have no copies to hide.
 */
const renew = (letters: string, accountId: string) => `
  DELETE FROM RepeatedPreview WHERE previewId IN (SELECT id FROM Preview AS letter WHERE ${letters});
  ${repeatedAmong(`${letters} AND ${hasLabels(accountId)}`)}`;

const TRIGGERS = {
  preview_repeated_added: `AFTER INSERT ON Preview WHEN ${hasLabels('new.accountId')}
    BEGIN ${renew(sameAs('new'), 'new.accountId')} END`,
  preview_repeated_moved: `AFTER UPDATE OF folderId, accountId, messageId, date ON Preview
    WHEN ${hasLabels('new.accountId')} OR ${hasLabels('old.accountId')}
    BEGIN
      DELETE FROM RepeatedPreview WHERE previewId = new.id;
      ${renew(sameAs('old'), 'old.accountId')}
      ${renew(sameAs('new'), 'new.accountId')}
    END`,
  preview_repeated_removed: `AFTER DELETE ON Preview WHEN ${hasLabels('old.accountId')}
    BEGIN ${renew(sameAs('old'), 'old.accountId')} END`,
  preview_repeated_purposes: `AFTER UPDATE OF flags ON Folder
    WHEN coalesce(old.flags, 0) & ${FolderFlagAllMail} <> coalesce(new.flags, 0) & ${FolderFlagAllMail}
    BEGIN ${renew('letter.accountId = new.accountId', 'new.accountId')} END`,
  preview_repeated_no_more: `AFTER DELETE ON Folder WHEN coalesce(old.flags, 0) & ${FolderFlagAllMail} <> 0
    BEGIN ${renew('letter.accountId = old.accountId', 'old.accountId')} END`,
};

export const isRepeatedPrepared = (store: Store): boolean => hasTriggers(store, TRIGGERS);

/**
 * Call this before a migration rebuilds `Preview`. The triggers on `Folder` refer to that table, so SQLite would reject the
 * rebuild.
 */
export const dropRepeatedTriggers = (store: Store): void => dropTriggers(store, TRIGGERS);

/** Creates the triggers, and marks the copies that are already stored. */
export function prepareRepeated(store: Store): void {
  store.transaction(() => {
    renewTriggers(store, TRIGGERS);
    store.run('DELETE FROM RepeatedPreview');
    store.run(repeatedAmong(`letter.folderId IN ${LABEL_FOLDERS}`));
  });
}

/**
 * Returns the copies of letters that a mail service with labels shows in other folders. Letters that are stored only on this
 * device are not returned.
 */
export const getCopies = (
  store: Store,
  previewIds: readonly number[],
): { readonly id: number; readonly folderId: number; readonly copyOf: number }[] =>
  store.rows(
    `SELECT other.id, other.folderId, letter.id AS copyOf
     FROM json_each(?) AS wanted CROSS JOIN Preview AS letter ON letter.id = wanted.value
       CROSS JOIN Preview AS other ON other.messageId = letter.messageId
     WHERE letter.messageId <> '' AND letter.folderId IN ${LABEL_FOLDERS}
       AND +other.accountId = letter.accountId AND +other.date IS letter.date
       AND other.folderId <> letter.folderId AND coalesce(other.localMessage, 0) = 0 AND other.UID > 0`,
    JSON.stringify(previewIds),
  );
