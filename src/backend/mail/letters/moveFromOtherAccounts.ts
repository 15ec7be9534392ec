import { groupByKey } from '../../../shared/lists';
import type { ErrorMsg } from '../../../types/errors';
import type { LetterPlace } from '../../database/messages/unsettledMessages';
import { asErrorMsg } from '../../failure';
import { dataBase } from '../../singletons';
import { moveMessagesToAnotherAccount } from './moveToAnotherAccount';

/**
 * Moves letters that a rule has moved to other accounts since the window read them. They are deleted on the servers of those
 * accounts, or else the next full sync would bring them back. Returns the failures.
 */
export async function moveFromOtherAccounts(
  letters: readonly LetterPlace[],
  targetFolderId: number,
): Promise<ErrorMsg[]> {
  const targetAccountId = dataBase.getAccountIdForAnyFolderId(targetFolderId)!;
  const failures: ErrorMsg[] = [];
  for (const [sourceFolderId, some] of groupByKey(letters, ({ folderId }) => folderId))
    try {
      const from = {
        sourceAccountId: some[0]!.accountId,
        sourceFolderId,
        previewIds: some.map(({ id }) => id),
      };
      const moved = await moveMessagesToAnotherAccount({ ...from, targetAccountId, targetFolderId });
      failures.push(...moved.flatMap(({ suberrors }) => suberrors));
    } catch (error) {
      failures.push(asErrorMsg(error, '', {}));
    }
  return failures;
}
