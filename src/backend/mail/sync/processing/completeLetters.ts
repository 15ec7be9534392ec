import { trackPendingRevocation } from '../../../../../platform/crypto';
import type { Attachment } from '../../../../../platform/mail/mime/readMessage';
import type { ErrorMsg } from '../../../../types/errors';
import type { MailAccountProfile } from '../../../../types/mailAccount';
import type { LetterSigner } from '../../../../types/mailMessage';
import { asErrorMsg, failure, messageOf } from '../../../failure';
import { dataBase } from '../../../singletons';
import { saveAttachmentsOfMany, type LetterAttachments } from '../../letters/saveMessageAttachments';
import { saveSigner, signerOf, type Signers } from '../../letters/signer';
import { markAsComplete, applyEarlierReports, type StoredLetter } from './completeSimple';
import { processReport } from './reports';
import { scheduleFolderRefresh } from '../notify/folderRefresh';
import type { RulesMay } from './allowedRuleActions';

/**
 * Letters that could not be completed, for example because the database was busy. The next sync retries them, but cannot tell any
 * more whether they are new, so what rules may do with them is kept here.
 */
export const postponedRuleActions = new Map<number, RulesMay>();

/**
 * Letters that are retried because their signer could not be read or stored. If that fails again, they are completed without it.
 */
const withoutSigner = new Set<number>();

/**
 * Whether to leave the letter to the next sync because its signer could not be read or stored. If so, queues the letter for it.
 */
function isLeftForSigner({ previewId, letter, rulesMay }: StoredLetter, isStored: boolean): boolean {
  if (isStored || !letter.signerCertificate || withoutSigner.delete(previewId)) return false;
  withoutSigner.add(previewId);
  postponedRuleActions.set(previewId, rulesMay);
  return true;
}

/**
 * Stores the attachments and signers of letters whose rows are stored, and evaluates delivery reports and read receipts. Queues
 * the letters for the rules, which the caller runs. Returns the errors of each letter.
 */
export async function completeLetters(
  account: MailAccountProfile,
  letters: readonly StoredLetter[],
): Promise<(readonly ErrorMsg[])[]> {
  if (letters.length === 0) return [];
  try {
    return await complete(account, letters);
  } catch (error) {
    for (const { previewId, rulesMay } of letters) postponedRuleActions.set(previewId, rulesMay);
    const about = { title: 'Не удалось сохранить приложения к письму' };
    return letters.map((_, index) => (index === 0 ? [asErrorMsg(error, 'completeLetters', about)] : []));
  }
}

/** The key includes co-signers and CA certificates, because letters of the same signer may differ in them. */
const keyOf = ({ signerCertificate, cosignerCertificates, signerIssuers }: Signers): string =>
  JSON.stringify([signerCertificate, cosignerCertificates, signerIssuers]);

/** If a CA responds too late, `signer` is preliminary, and `later` resolves to the final one. */
async function lookAtSigner(letter: Signers) {
  const { result: signer, isPreliminary, settled } = await trackPendingRevocation(() => signerOf(letter));
  return { signer, later: isPreliminary ? settled.then(() => signerOf(letter)) : undefined };
}

async function complete(
  account: MailAccountProfile,
  letters: readonly StoredLetter[],
): Promise<(readonly ErrorMsg[])[]> {
  const ofAttachments = await saveAttachmentsOfMany(letters.map(attachmentsOf));
  // Check each signer only once, because that may need a request to the CA.
  const signers = new Map<string, ReturnType<typeof lookAtSigner>>();
  for (const { letter } of letters)
    if (!signers.has(keyOf(letter))) signers.set(keyOf(letter), lookAtSigner(letter));
  const others: ErrorMsg[][] = [];
  const whole: StoredLetter[] = [];
  for (const one of letters) {
    const { previewId, letter, confirmations } = one;
    const { signer, later } = await signers.get(keyOf(letter))!;
    const errorMsgs = keepSigner(previewId, signer);
    const isLeft = isLeftForSigner(one, signer !== undefined && errorMsgs.length === 0);
    if (!isLeft) whole.push(one);
    later?.then((known) => correctSigner(previewId, known)).catch(console.error);
    for (const confirmation of (!isLeft && confirmations) || [])
      errorMsgs.push(...processReport(account.id, { ...confirmation, previewId }));
    others.push(errorMsgs);
  }
  const earlier = tryToTakeEarlierReports(letters);
  dataBase.transaction(() => markAsComplete(account, whole));
  return letters.map((_, index) => [...ofAttachments[index]!, ...others[index]!, ...earlier[index]!]);
}

/**
 * Removes the contents of decrypted attachments, which must not be stored in the clear. They are decrypted again when the user
 * opens the letter.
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

function keepSigner(previewId: number, signer: LetterSigner | undefined): ErrorMsg[] {
  if (saveSigner(previewId, signer)) return [];
  const title = 'Не удалось сохранить сертификат из сообщения';
  return [failure({ title, text: 'fetchAndSaveMessageByUid: saveSignerCert: false' })];
}

function correctSigner(previewId: number, signer: LetterSigner | undefined): void {
  keepSigner(previewId, signer);
  const row = dataBase.getPreviewById(previewId);
  if (row?.accountId) scheduleFolderRefresh(row.accountId, row.folderId);
}

function tryToTakeEarlierReports(letters: readonly StoredLetter[]): ErrorMsg[][] {
  const title = 'Ошибка при поиске отчёта для сообщения';
  const failed = (previewId: number, error: unknown) =>
    failure({
      title,
      text: `При попытке найти отчёт для сообщения с ID=${previewId}: ${messageOf(error)}`,
    });
  try {
    dataBase.transaction(() => letters.forEach(applyEarlierReports));
    return letters.map(() => []);
  } catch (error) {
    return letters.map(({ previewId }, index) => (index === 0 ? [failed(previewId, error)] : []));
  }
}
