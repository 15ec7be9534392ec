import { cleanEmptyAttachmentsFolders, cleanEmptyMessagesFolders } from '../../database/messageFiles';
import { dataBase } from '../../singletons';
import type { AccountSyncResult } from './pop3/fetchMailWithPop3';
import { synchronizeAccount } from './synchronizeAccount';

/**
 * Syncs all accounts in parallel, so that an unresponsive server does not delay the others. Calls `each` as soon as an account is
 * done.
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

/** Removes folders in the data folder that are empty because their letters were deleted. */
export function removeEmptyFolders(): void {
  void cleanEmptyAttachmentsFolders();
  void cleanEmptyMessagesFolders();
}
