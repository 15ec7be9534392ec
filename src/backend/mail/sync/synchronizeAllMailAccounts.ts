import { cleanEmptyAttachmentsFolders, cleanEmptyMessagesFolders } from '../../database/messageFiles';
import { dataBase } from '../../singletons';
import type { AccountSyncResult } from './pop3/fetchMailWithPop3';
import { synchronizeAccount } from './synchronizeAccount';

/**
 * Brings all accounts up to date, side by side: a server that says nothing keeps no other from its mail. `each` is told of an
 * account as soon as it is done.
 */
export async function synchronizeAllMailAccounts(
  fastSync: boolean,
  each: (outcome: AccountSyncResult) => void = () => {},
): Promise<AccountSyncResult[]> {
  const outcomes = await Promise.all(
    dataBase.getActiveMailAccounts().map(async (account) => {
      const outcome = await synchronizeAccount(account, fastSync);
      if (outcome) each(outcome);
      return outcome;
    }),
  );
  removeEmptyFolders();
  return outcomes.filter((outcome) => outcome !== undefined);
}

/** What letters have left behind in the data folder. */
export function removeEmptyFolders(): void {
  void cleanEmptyAttachmentsFolders();
  void cleanEmptyMessagesFolders();
}
