import type { MailAccountParams } from '../../../types/mailAccount';
import { changeOtherParams } from '../accounts/otherParams';
import { IS_MIRROR } from '../messages/unsettledMessages';
import type { Store } from '../Store';
import { trySavepoint } from '../trySavepoint';

interface RepeatedFolder {
  readonly id: number;
  /** The oldest folder with this name. The others are merged into it, because drafts and sent letters were stored there. */
  readonly first: number;
}

/** SQL condition: the kept folder has a letter with the same UID, for which `condition` holds. */
const isInFirst = (condition: string): string =>
  `UID > 0 AND EXISTS (SELECT 1 FROM Preview AS other INDEXED BY preview_by_folder_and_uid
     WHERE other.folderId = @first AND other.UID = Preview.UID AND ${condition})`;

/**
 * SQL condition: both rows are the same letter. Texts are not compared, as only one of them may be decrypted. Letters without a
 * Message-ID got a new one, without "@", each time they were fetched, so their dates are compared instead.
 */
const IS_SAME = `other.subject IS Preview.subject AND other."from" IS Preview."from"
  AND ((other.messageId = Preview.messageId AND other.messageId > '')
    OR (other.date = Preview.date AND instr(coalesce(other.messageId, '') || coalesce(Preview.messageId, ''), '@') = 0))`;

/**
 * Merges folders with the same name. Earlier versions created the local folders of an account again with each change of its
 * settings. If the server had a folder of that name, each sync added it again and fetched all its letters.
 */
export function joinRepeatedFolders(store: Store): void {
  const repeated = store.rows<RepeatedFolder>(
    `SELECT id, first FROM (
       SELECT id, min(id) OVER (PARTITION BY accountId, name, coalesce(local, 0)) AS first
       FROM Folder WHERE name <> '')
     WHERE id <> first`,
  );
  if (repeated.length === 0) return;
  for (const folder of repeated) {
    const isOfServer = 'EXISTS (SELECT 1 FROM Folder WHERE id = @id AND coalesce(local, 0) = 0)';
    // Deletes only letters that the kept folder certainly has, too: if the server is gone for good, it cannot restore the others.
    store.run(
      `DELETE FROM Preview WHERE folderId = @id AND ${isInFirst(IS_SAME)} AND ${IS_MIRROR} AND ${isOfServer}`,
      folder,
    );
    // Letters that would share their UID with another letter of the kept folder lose it. The next full sync finds the right one.
    const isOther = `folderId = @id AND ${isInFirst('TRUE')} AND ${isOfServer}`;
    store.run(
      `INSERT OR IGNORE INTO UnsettledPreview (previewId) SELECT id FROM Preview WHERE ${isOther} AND localMessage IS NOT 1`,
      folder,
    );
    store.run(`UPDATE Preview SET UID = 0 WHERE ${isOther}`, folder);
    store.run('UPDATE Preview SET folderId = @first WHERE folderId = @id', folder);
    store.run('DELETE FROM Folder WHERE id = ?', folder.id);
  }
  redirectRules(store, new Map(repeated.map(({ id, first }) => [id, first])));
}

/** Changes rules of all accounts that move letters to a deleted folder, so that they use the kept one. */
function redirectRules(store: Store, stayed: ReadonlyMap<number, number>): void {
  const accounts = store.rows<{ id: number }>(
    `SELECT id FROM MailAccount WHERE instr(otherParams, '"moveToFolderId"') > 0 AND json_valid(otherParams)`,
  );
  const redirect = (params: MailAccountParams): MailAccountParams => ({
    ...params,
    mailProcessingRules: params.mailProcessingRules?.map((rule) => {
      const moveToFolderId = stayed.get(rule.action?.moveToFolderId ?? 0);
      return moveToFolderId ? { ...rule, action: { ...rule.action, moveToFolderId } } : rule;
    }),
  });
  for (const { id } of accounts) {
    // Broken rules of one account must not keep the program from starting.
    const result = trySavepoint(store, () => changeOtherParams(store, id, redirect));
    if (result.status === 'rejected')
      console.error(`Rules of mail account ${id} are not led to its folders:`, result.reason);
  }
}
