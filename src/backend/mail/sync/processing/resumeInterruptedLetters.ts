import { parseMessage } from '../../../../../platform/mail/parseMessage';
import type { ErrorMsg } from '../../../../types/errors';
import type { MailAccountProfile } from '../../../../types/mailAccount';
import { inTempSubfolder } from '../../../files';
import { dataBase } from '../../../singletons';
import { storedSource } from '../../letters/letterSource';
import { completeLetters, postponedRuleActions } from './completeLetters';
import { readReport } from './reports';
import { runWaitingRules } from './runRules';
import { failedFetch } from '../saving/saveLetters';
import { scheduleFolderRefresh } from '../notify/folderRefresh';
import { arrivalDate, getFolderSyncState, allowedRuleActions } from './allowedRuleActions';

/**
 * Incomplete letters that were stored after this time are still being completed by this process. Leave them alone, unless they
 * are in `postponedRuleActions`.
 */
const PROCESS_START = new Date(performance.timeOrigin).toISOString();

/**
 * Completes letters that a killed process has stored without their attachments or signer, and runs their rules. Call this before
 * a sync; in a full one, after `finishActionsOfAccount`. Returns the errors.
 */
export async function resumeInterruptedLetters(accountId: number): Promise<readonly ErrorMsg[]> {
  const account = dataBase.getMailAccount(accountId);
  const errorMsgs: ErrorMsg[] = [];
  for (const previewId of new Set([
    ...dataBase.getUnfinishedMessages(accountId),
    ...postponedRuleActions.keys(),
  ]))
    try {
      errorMsgs.push(...(await completeOne(account, previewId)));
    } catch (error) {
      errorMsgs.push(...failedFetch(error).suberrors);
    }
  await runWaitingRules(account);
  return errorMsgs;
}

async function completeOne(account: MailAccountProfile, previewId: number): Promise<readonly ErrorMsg[]> {
  const row = dataBase.getPreviewById(previewId);
  if (!row) postponedRuleActions.delete(previewId);
  if (row?.accountId !== account.id) return [];
  const known = postponedRuleActions.get(previewId);
  if (!known && (row.verifyTime ?? '') > PROCESS_START) return [];
  const source = await storedSource(previewId);
  if (!source) {
    dataBase.updateMsgAttachCount(previewId, 0);
    postponedRuleActions.delete(previewId);
    return [];
  }
  return inTempSubfolder(async (passing) => {
    const letter = await parseMessage(source, passing);
    const confirmations = (await readReport(letter))?.confirmations;
    const arrival = arrivalDate((name) => letter.header.extraHeaderValueForName(name));
    const rulesMay =
      known ?? allowedRuleActions(getFolderSyncState(account.id, row.folderId), row.UID, arrival);
    // A parallel sync may have taken the letter already.
    if (known && !postponedRuleActions.delete(previewId)) return [];
    const failures = await completeLetters(account, [{ previewId, letter, confirmations, rulesMay }]);
    // Until the window reloads the folder, it may show the letter without its signer, which looks like an invalid signature.
    scheduleFolderRefresh(account.id, row.folderId);
    return failures.flat();
  });
}
