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
      const isInFirst = 'UID > 0 AND UID IN (SELECT UID FROM Preview WHERE folderId = @first)';
      store.run(
        `DELETE FROM Preview WHERE folderId = @id AND ${isInFirst} AND ${IS_MIRROR} AND ${isOfServer}`,
        folder,
      );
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
