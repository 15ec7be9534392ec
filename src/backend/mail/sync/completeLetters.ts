import type { Attachment } from '../../../../platform/mail/mime/readMessage';
import type { ParsedMessage } from '../../../../platform/mail/parseMessage';
import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { PkiItem } from '../../../types/pkiItem';
import { asErrorMsg, failure, messageOf } from '../../failure';
import { dataBase } from '../../singletons';
import { saveAttachmentsOfMany, type LetterAttachments } from '../letters/saveMessageAttachments';
import { saveSigner, signerOf } from '../letters/signer';
import { processReport, type Confirmation } from './reports';
import { noteForRules, runRules } from './runRules';
import type { RulesMay } from './whatRulesMay';

/** A letter whose row and source are stored. */
export interface StoredLetter {
  readonly previewId: number;
  readonly letter: ParsedMessage;
  /** Of a report: what it says. */
  readonly confirmations?: readonly Confirmation[];
  readonly rulesMay: RulesMay;
}

/** Letters whose turn has come to nothing, because the store was busy for instance: the next pass begins with them. */
export const leftUndone = new Set<number>();

/** Stores all that belongs to letters beside their rows, and runs the rules of their account. Gives the failures of each. */
export async function completeLetters(
  account: MailAccountProfile,
  letters: readonly StoredLetter[],
): Promise<(readonly ErrorMsg[])[]> {
  try {
    return await complete(account, letters);
  } catch (error) {
    for (const { previewId } of letters) leftUndone.add(previewId);
    const about = { title: 'Не удалось сохранить приложения к письму' };
    return letters.map((_, index) => (index === 0 ? [asErrorMsg(error, 'completeLetters', about)] : []));
  }
}

async function complete(
  account: MailAccountProfile,
  letters: readonly StoredLetter[],
): Promise<(readonly ErrorMsg[])[]> {
  const ofAttachments = await saveAttachmentsOfMany(letters.map(attachmentsOf));
  // Many letters come from few people, and looking at a certificate can mean asking its issuer.
  const signers = new Map<string, ReturnType<typeof signerOf>>();
  for (const { signerCertificate: text } of letters.map(({ letter }) => letter))
    if (text && !signers.has(text)) signers.set(text, signerOf(text));
  const others: ErrorMsg[][] = [];
  for (const { previewId, letter, confirmations } of letters) {
    const errorMsgs = keepSigner(previewId, await signers.get(letter.signerCertificate ?? ''));
    for (const confirmation of confirmations ?? [])
      errorMsgs.push(...processReport(account.id, { ...confirmation, previewId }));
    others.push(errorMsgs);
  }
  const earlier = takeEarlierReports(letters);
  // Whoever is killed before has all of it done again, and after it nothing but the rules: nobody gets two answers.
  dataBase.transaction(() => {
    for (const { previewId, letter } of letters)
      dataBase.updateMsgAttachCount(previewId, letter.attachments.length);
    noteForRules(
      account,
      letters
        .filter(({ rulesMay }) => rulesMay !== 'nothing')
        .map(({ previewId, rulesMay, confirmations }) => ({
          previewId,
          mayWrite: rulesMay === 'write' && !confirmations,
        })),
    );
  });
  await runRules(account);
  return letters.map((_, index) => [...ofAttachments[index]!, ...others[index]!, ...earlier[index]!]);
}

/**
 * What was encrypted is only listed: whoever opens the letter gets it out of the letter itself. It would fill the memory
 * otherwise, as it must not lie in a file.
 */
const listed = ({ filename, mimeType, size, contentID }: Attachment): Attachment => ({
  ...{ filename, mimeType, size, contentID },
  content: new Uint8Array(),
});

function attachmentsOf({ previewId, letter }: StoredLetter): LetterAttachments {
  const { attachments, htmlInlineAttachments, decryptResult: isDecrypted } = letter;
  if (!isDecrypted) return { previewId, attachments, isDecrypted, htmlInlineAttachments };
  return {
    previewId,
    attachments: attachments.map(listed),
    isDecrypted,
    htmlInlineAttachments: htmlInlineAttachments.map(listed),
  };
}

function keepSigner(previewId: number, signer: PkiItem | undefined): ErrorMsg[] {
  if (saveSigner(previewId, signer)) return [];
  const title = 'Не удалось сохранить сертификат из сообщения';
  return [failure({ title, text: 'fetchAndSaveMessageByUid: saveSignerCert: false' })];
}

/** Reports may come before the letters that they are about. */
function takeEarlierReports(letters: readonly StoredLetter[]): ErrorMsg[][] {
  const title = 'Ошибка при поиске отчёта для сообщения';
  const failed = (previewId: number, error: unknown) =>
    failure({
      title,
      text: `При попытке найти отчёт для сообщения с ID=${previewId}: ${messageOf(error)}`,
    });
  try {
    return dataBase.transaction(() =>
      letters.map(({ previewId, confirmations }) => {
        const place = confirmations ? undefined : dataBase.getMessagePreviewInfoById(previewId);
        const messageId = place?.messageId;
        if (messageId && dataBase.getRportsInfos(messageId).length > 0)
          dataBase.applyReportInfosForNewMessage(messageId, place.folderId);
        return [];
      }),
    );
  } catch (error) {
    return letters.map(({ previewId }, index) => (index === 0 ? [failed(previewId, error)] : []));
  }
}
