import { FAILURES_UNTIL_LEFT_OUT } from '../../../shared/mail/mailAccounts';
import { deleteInBatches, deleteBatch } from '../messages/removeMessages';
import type { Store } from '../Store';
import { containsArchivedMessages } from './findAccounts';

const OF_SERVER = 'SELECT id FROM Preview WHERE accountId = @accountId AND localMessage IS NOT 1';
const ALL = `SELECT id FROM Preview WHERE accountId = @accountId
  UNION ALL SELECT id FROM Preview
    WHERE folderId IN (SELECT id FROM Folder WHERE accountId = @accountId) AND accountId IS NOT @accountId`;

/**
 * Deletes a mail account with its letters, files and conversations from this device. With `keepArchived`, letters that are stored
 * only on this device are kept. If there are any, the account's row is kept too, without its password.
 */
export async function deleteMailAccount(
  store: Store,
  accountId: number,
  keepArchived: boolean,
): Promise<void> {
  const count = (errors: number | null) =>
    store.run('UPDATE MailAccount SET errorCount = ? WHERE id = ?', errors, accountId);
  const query = 'SELECT errorCount FROM MailAccount WHERE id = ?';
  const before = store.row<{ readonly errorCount: number | null }>(query, accountId);
  // Excludes the account from periodic jobs, which would fetch its letters again.
  count(FAILURES_UNTIL_LEFT_OUT);
  try {
    await deleteInBatches(store, keepArchived ? OF_SERVER : ALL, { accountId }, () => {
      const isKept = keepArchived && containsArchivedMessages(store, accountId);
      if (!isKept) while (deleteBatch(store, ALL, { accountId }));
      store.run(
        isKept
          ? `UPDATE MailAccount SET inactive = 1, password = '' WHERE id = ?`
          : 'DELETE FROM MailAccount WHERE id = ?',
        accountId,
      );
    });
  } catch (error) {
    // The account still exists, so periodic jobs must fetch its letters again.
    count(before?.errorCount ?? null);
    throw error;
  }
}
