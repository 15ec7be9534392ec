/*
 * Carries out the "move" action of a rule and turns a failure into records instead of a rejection.
 * `moveToFolder` lets `moveAll` do the work, then looks up where the letters are now to find out
 * which of them are worth another try. `moveAll` works through one source folder at a time, tells
 * the window the results and rejects with the collected reasons.
 */
import { groupByKey } from '../../../shared/lists';
import { causeInWords } from '../../../shared/text/causeInWords';
import type { MailOperationResult } from '../../../types/mailResults';
import type { MailProcessingRule } from '../../../types/mailRules';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { isErrorMsg, messageOf } from '../../failure';
import { dataBase } from '../../singletons';
import { moveMessagesToAnotherAccount, movingMessagesToFolders } from '../letters/moveMessages';
import type { LetterOfAccount } from './ruledLetter';
import type { RuleFailure } from './ruleFailures';

/** Returns the cause without the names of failed functions, because the window leaves out what follows them. */
const causeOf = (error: unknown): string =>
  (isErrorMsg(error) ? causeInWords(error) : undefined) ?? messageOf(error);

/** Moves letters to the folder that a rule names. Letters that could not be moved are retried later if the folder exists. */
export async function moveToFolder(
  letters: readonly LetterOfAccount[],
  { id: idRule, action }: MailProcessingRule,
): Promise<readonly RuleFailure[]> {
  const { moveToFolderId: targetFolderId = 0 } = action;
  const ids = letters.map(({ id }) => id);
  // The promise resolves to undefined on success and to the cause on failure, so nothing is thrown
  // past this line.
  const cause = await moveAll(ids, targetFolderId).then(() => undefined, causeOf);
  if (cause === undefined) return [];
  // Read after the attempt, because part of the letters may have been moved before it failed.
  // Those are in the target folder by now and must not be retried.
  const places = dataBase.getMessagePlaces(ids);
  const left = dataBase.getFolderById(targetFolderId).name
    ? letters.filter(({ id }) => places.has(id) && places.get(id)!.folderId !== targetFolderId)
    : [];
  // With nothing to retry, the cause is still returned, without `retry`, so that the failure is
  // reported.
  if (left.length === 0) return [{ cause }];
  // Each remaining letter gets its own record with the same cause. `fromFolder` records where the
  // letter was left, so that a retry can tell whether it has been moved since.
  return left.map(({ id: previewId, accountId }) => {
    const { folderId: fromFolder } = places.get(previewId)!;
    return { cause, retry: { previewId, accountId, idRule, fromFolder } };
  });
}

/** Moves letters from their current folders to a folder of any account. Rejects if a letter could not be moved. */
async function moveAll(previewIds: readonly number[], targetFolderId: number): Promise<void> {
  if (!targetFolderId) throw new Error('Папка для сохранения не определена.');
  const places = dataBase.getMessagePlaces(previewIds).values();
  const results: MailOperationResult[] = [];
  // A move starts from one folder, so letters from three folders take three rounds.
  for (const [sourceFolderId, letters] of groupByKey(places, ({ folderId }) => folderId)) {
    // Letters of one folder belong to one account, so the first one stands for the group.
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
  // Sent before the check below, so the window also learns of the moves that worked when others
  // failed. The errors are left out here because the rejection carries them.
  sendMessageToRenderer('autoSyncMail', { data: results.map((result) => ({ ...result, suberrors: [] })) });
  // The same reason from several letters appears once in the message. A result with a false status
  // and no reasons still rejects, with the general sentence alone.
  const reasons = results.flatMap(({ suberrors }) => suberrors.map(causeOf));
  if (reasons.length > 0 || results.some(({ status }) => !status))
    throw new Error(['Ошибка при перемещении письма.', ...new Set(reasons)].join(' '));
}
