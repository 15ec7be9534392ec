import type { MailAccountParams } from '../../../types/mailAccount';
import { changeOtherParams } from '../accounts/otherParams';
import { IS_MIRROR } from '../messages/unsettledMessages';
import type { Store } from '../Store';
import { tryPart } from '../tryPart';

interface RepeatedFolder {
  readonly id: number;
  /** The one that stays: it has what was written and sent. */
  readonly first: number;
}

/** Whether the folder that stays has a letter under the same number for which `condition` holds. */
const isInFirst = (condition: string): string =>
  `UID > 0 AND EXISTS (SELECT 1 FROM Preview AS other INDEXED BY preview_by_folder_and_uid
     WHERE other.folderId = @first AND other.UID = Preview.UID AND ${condition})`;

/** Texts may differ: only one of them may have been decrypted. Those without a Message-ID got a made-up one each time. */
const IS_SAME = `other.subject IS Preview.subject AND other."from" IS Preview."from"
  AND ((other.messageId = Preview.messageId AND other.messageId > '')
    OR (other.date = Preview.date AND instr(coalesce(other.messageId, '') || coalesce(Preview.messageId, ''), '@') = 0))`;

/**
 * Earlier versions made the folders that an account keeps only here once more with each change of its settings. Where its server had
 * one of the same name, too, they added that with each synchronisation, and fetched all of its letters again. `finish` is called
 * when there were any, and has to put the conversations right.
 */
export function joinRepeatedFolders(store: Store, finish: () => void): void {
  const repeated = store.rows<RepeatedFolder>(
    `SELECT id, first FROM (
       SELECT id, min(id) OVER (PARTITION BY accountId, name, coalesce(local, 0)) AS first
       FROM Folder WHERE name <> '')
     WHERE id <> first`,
  );
  if (repeated.length === 0) return;
  store.transaction(() => {
    for (const folder of repeated) {
      const isOfServer = 'EXISTS (SELECT 1 FROM Folder WHERE id = @id AND coalesce(local, 0) = 0)';
      // A server that cannot be reached any more would not give back what only this one had. Letters without a number are no copies.
      store.run(
        `DELETE FROM Preview WHERE folderId = @id AND ${isInFirst(IS_SAME)} AND ${IS_MIRROR} AND ${isOfServer}`,
        folder,
      );
      // The server has numbered its letters anew in between: these are looked for.
      const isOther = `folderId = @id AND ${isInFirst('TRUE')} AND ${isOfServer}`;
      store.run(
        `INSERT OR IGNORE INTO UnsettledPreview (previewId) SELECT id FROM Preview WHERE ${isOther} AND localMessage IS NOT 1`,
        folder,
      );
      store.run(`UPDATE Preview SET UID = 0 WHERE ${isOther}`, folder);
      // These marks would go with their folder, and letters that are on their way there with them.
      store.run('UPDATE UnsettledPreview SET movingTo = @first WHERE movingTo = @id', folder);
      store.run('UPDATE Preview SET folderId = @first WHERE folderId = @id', folder);
      store.run('DELETE FROM Folder WHERE id = ?', folder.id);
    }
    leadRules(store, new Map(repeated.map(({ id, first }) => [id, first])));
    finish();
  });
}

/** Rules may move letters to one that has gone, also those of other accounts. */
function leadRules(store: Store, stayed: ReadonlyMap<number, number>): void {
  const accounts = store.rows<{ id: number }>(
    `SELECT id FROM MailAccount WHERE instr(otherParams, '"moveToFolderId"') > 0 AND json_valid(otherParams)`,
  );
  const lead = (params: MailAccountParams): MailAccountParams => ({
    ...params,
    mailProcessingRules: params.mailProcessingRules?.map((rule) => {
      const moveToFolderId = stayed.get(rule.action?.moveToFolderId ?? 0);
      return moveToFolderId ? { ...rule, action: { ...rule.action, moveToFolderId } } : rule;
    }),
  });
  for (const { id } of accounts) {
    // Broken rules of one account must not keep the program from starting.
    const result = tryPart(store, () => changeOtherParams(store, id, lead));
    if (result.status === 'rejected')
      console.error(`Rules of mail account ${id} are not led to its folders:`, result.reason);
  }
}
