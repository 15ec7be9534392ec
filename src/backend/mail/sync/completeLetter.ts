import type { Attachment } from '../../../../platform/mail/mime/readMessage';
import type { ParsedMessage } from '../../../../platform/mail/parseMessage';
import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountParams, MailAccountProfile } from '../../../types/mailAccount';
import { sendMessageToRenderer } from '../../backendDriver/workerMessages';
import { asErrorMsg, failure, messageOf } from '../../failure';
import { reportAll } from '../../report';
import { dataBase } from '../../singletons';
import { saveMessageAttachments } from '../letters/saveMessageAttachments';
import { saveSigner, signerOf } from '../letters/signer';
import { processMessageWithRules } from '../rules/processMessageWithRules';
import { processReport, type Confirmation } from './reports';

/** A letter whose row and source are stored. */
export interface StoredLetter {
  readonly previewId: number;
  readonly letter: ParsedMessage;
  /** Of a report: what it says. */
  readonly confirmations?: readonly Confirmation[];
  /** It is no old letter, so rules may answer and forward it. */
  readonly isNew: boolean;
}

/** Stores all that belongs to a letter beside its row, and runs the rules of its account on it. Gives the failures. */
export async function completeLetter(
  account: MailAccountProfile,
  { previewId, letter, confirmations, isNew }: StoredLetter,
): Promise<readonly ErrorMsg[]> {
  const errorMsgs = [...(await saveAttachments(previewId, letter))];
  const { signerCertificate } = letter;
  if (signerCertificate && !saveSigner(previewId, await signerOf(signerCertificate)))
    errorMsgs.push(
      failure({
        title: 'Не удалось сохранить сертификат из сообщения',
        text: 'fetchAndSaveMessageByUid: saveSignerCert: false',
      }),
    );
  await runRules(account, previewId, isNew && !confirmations);
  for (const confirmation of confirmations ?? [])
    errorMsgs.push(...processReport(account.id, { ...confirmation, previewId }));
  if (!confirmations) errorMsgs.push(...takeEarlierReports(previewId));
  return errorMsgs;
}

/**
 * What was encrypted is only listed: whoever opens the letter gets it out of the letter itself. It would fill the memory
 * otherwise, as it must not lie in a file.
 */
const listed = ({ filename, mimeType, size, contentID }: Attachment): Attachment => ({
  ...{ filename, mimeType, size, contentID },
  content: new Uint8Array(),
});

function saveAttachments(previewId: number, letter: ParsedMessage): Promise<readonly ErrorMsg[]> {
  const { attachments, htmlInlineAttachments, decryptResult } = letter;
  return decryptResult
    ? saveMessageAttachments(previewId, attachments.map(listed), true, htmlInlineAttachments.map(listed))
    : saveMessageAttachments(previewId, attachments, false, htmlInlineAttachments);
}

async function runRules(account: MailAccountProfile, previewId: number, mayWrite: boolean): Promise<void> {
  const { mailProcessingRules: rules = [] } = JSON.parse(account.otherParams || '{}') as MailAccountParams;
  if (rules.length === 0) return;
  const about = { service: 'Почта', operation: 'Обработка входящих сообщений' };
  let errors: readonly ErrorMsg[];
  try {
    errors = await processMessageWithRules(previewId, rules, account.id, { mayWrite });
  } catch (error) {
    errors = [asErrorMsg(error, 'processMessageWithRules', about)];
  }
  if (errors.length > 0)
    sendMessageToRenderer('routeErrors', { route: '/mail', errors: reportAll(errors, about) });
}

/** Reports may come before the letter that they are about. A rule may have moved the letter meanwhile. */
function takeEarlierReports(previewId: number): ErrorMsg[] {
  try {
    const place = dataBase.getMessagePreviewInfoById(previewId);
    if (place) dataBase.applyReportInfosForNewMessage(place.messageId ?? '', place.folderId);
    return [];
  } catch (error) {
    return [
      failure({
        title: 'Ошибка при поиске отчёта для сообщения',
        text: `При попытке найти отчёт для сообщения с ID=${previewId}: ${messageOf(error)}`,
      }),
    ];
  }
}
