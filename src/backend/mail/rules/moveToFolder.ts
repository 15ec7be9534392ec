import { groupByKey } from '../../../shared/lists';
import type { MailOperationResult } from '../../../types/mailResults';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { messageOf } from '../../failure';
import { dataBase } from '../../singletons';
import { moveMessagesToAnotherAccount, movingMessagesToFolders } from '../letters/moveMessages';

/** Moves letters, wherever an earlier rule has put them, to a folder of any account. Fails when one has to stay. */
export async function moveToFolder(previewIds: readonly number[], targetFolderId = 0): Promise<void> {
  if (!targetFolderId) throw new Error('Папка для сохранения не определена.');
  const places = dataBase.getMessagePlaces(previewIds).values();
  const results: MailOperationResult[] = [];
  for (const [sourceFolderId, letters] of groupByKey(places, ({ folderId }) => folderId)) {
    const accountId = letters[0]!.accountId!;
    const targetAccountId = dataBase.getAccountIdForAnyFolderId(targetFolderId) ?? accountId;
    if (targetAccountId === accountId) {
      const messagesToMove = letters.map(({ id }) => ({
        id,
        folderId: sourceFolderId,
        accountId,
        messageId: null,
      }));
      results.push((await movingMessagesToFolders({ accountId, messagesToMove, targetFolderId }))!);
    } else {
      const from = { sourceAccountId: accountId, sourceFolderId, previewIds: letters.map(({ id }) => id) };
      results.push(...(await moveMessagesToAnotherAccount({ ...from, targetAccountId, targetFolderId })));
    }
  }
  sendMessageToRenderer('autoSyncMail', { data: results.map((result) => ({ ...result, suberrors: [] })) });
  const reasons = results.flatMap(({ suberrors }) => suberrors.map(messageOf));
  if (reasons.length > 0 || results.some(({ status }) => !status))
    throw new Error(['Ошибка при перемещении письма.', ...new Set(reasons)].join(' '));
}
