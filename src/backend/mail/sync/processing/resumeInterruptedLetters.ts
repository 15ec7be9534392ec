import { parseMessage } from '../../../../../platform/mail/parseMessage';
import type { ErrorMsg } from '../../../../types/errors';
import type { MailAccountProfile } from '../../../../types/mailAccount';
import { inTempSubfolder } from '../../../files';
import { dataBase } from '../../../singletons';
import { storedSource } from '../../letters/letterSource';
import { completeLetters, postponedRuleActions } from './completeLetters';
import { readReport } from './reports';
import { runWaitingRules } from './runRules';
import { notStored } from '../saving/saveLetters';
import { scheduleFolderRefresh } from '../notify/folderRefresh';
import { arrivalDate, watchedFolder, allowedRuleActions } from './allowedRuleActions';

/** What is younger is being stored by this process, unless it has left it undone. */
const PROCESS_START = new Date(performance.timeOrigin).toISOString();

/**
 * Gives the letters of an account what belongs to them when a process was killed after it had stored them: attachments,
 * signer, rules and reports. To be called before a synchronisation, once the account is settled. Gives the failures.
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
      errorMsgs.push(...notStored(error).suberrors);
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
    const rulesMay = known ?? allowedRuleActions(watchedFolder(account.id, row.folderId), row.UID, arrival);
    // A fast and a full run go on side by side.
    if (known && !postponedRuleActions.delete(previewId)) return [];
    const failures = await completeLetters(account, [{ previewId, letter, confirmations, rulesMay }]);
    // The window may have listed it without its signer, which looks like a signature that is not valid.
    scheduleFolderRefresh(account.id, row.folderId);
    return failures.flat();
  });
}
