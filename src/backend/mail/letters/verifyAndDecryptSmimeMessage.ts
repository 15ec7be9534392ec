/*
 * Rechecks one stored letter from its source and brings the database up to date on the way. The
 * letter is parsed in a temporary folder, then newly readable texts and attachments are stored,
 * then the result of the signature check and the signer. The answer for the window is put together
 * from the same parsed letter, so a failure to save the signer comes after the texts were stored.
 */
import { parseMessage, type ParsedMessage } from '../../../../platform/mail/parseMessage';
import { SECTION } from '../../../constants/sections';
import { signersOf } from '../../../shared/mail/letterVerdict';
import type { MailMessage } from '../../../types/mailMessage';
import type { SmimeCheckResult } from '../../../types/mailResults';
import { failure } from '../../failure';
import { inTempSubfolder } from '../../files';
import { reportAll } from '../../report';
import { dataBase } from '../../singletons';
import { letterSource } from './letterSource';
import { saveMessageAttachments } from './saveMessageAttachments';
import { saveSigner, signerOf, storedSigner } from './signer';
import { ENCRYPTED_TEXT, storedTexts } from './storedTexts';

export const CHECKING = {
  functionName: 'verifyAndDecryptSmimeMessage',
  title: 'Не удалось обновить сообщение',
  service: SECTION.mail,
  operation: 'Проверка и расшифровка',
};

/**
 * Checks the signature of a stored letter again, decrypts the letter if its key is now available, and stores the results.
 * `content` is the text that the window shows. If the letter has another text, the result contains the text of the letter,
 * because the signature covers only that. For encrypted letters, the result always contains the text.
 */
export async function verifyAndDecryptSmimeMessage({
  id,
  Message_ID,
  Folder_ID,
  content: shown,
}: Pick<MailMessage, 'id' | 'Message_ID' | 'Folder_ID' | 'content'>): Promise<SmimeCheckResult> {
  const source = await letterSource(id);
  const row = dataBase.getPreviewById(id);
  if (!source || !row)
    throw failure({
      title: 'Сообщение не найдено',
      text: `verifyAndDecryptSmimeMessage: Message not found. MessageId: ${Message_ID}, folderId: ${Folder_ID}`,
    });
  return inTempSubfolder(async (folder) => {
    const letter = await parseMessage(source, folder);
    const { isSigned, isEncrypted, decryptResult, attachments } = letter;
    // Skipped once the row has status 1, so that attachments are not saved again on each check.
    if (decryptResult && row.decryptStatus !== 1) await keepDecrypted(id, row.accountId ?? 0, letter);
    // A letter that is only signed counts as open although nothing was decrypted. An encrypted one
    // without its key gets the placeholder for both texts.
    const isOpen = !isEncrypted || decryptResult;
    const content = isOpen ? letter.PlainTextRendering : ENCRYPTED_TEXT;
    const contentHtml = isOpen ? letter.HtmlRendering : ENCRYPTED_TEXT;
    // Encrypted letters are left out, because only `keepDecrypted` respects the account's setting
    // about storing decrypted text.
    if (!isEncrypted && row.htmlBody !== contentHtml) keepText(id, letter);
    return {
      operationStatus: true,
      isSigned,
      ...(isSigned ? await verifySign(id, letter) : UNSIGNED),
      isEncrypted,
      decryptResult,
      containFiles: attachments.length,
      ...((isEncrypted || contentHtml !== shown) && { content, contentHtml }),
    };
  });
}

async function keepDecrypted(previewId: number, accountId: number, letter: ParsedMessage): Promise<void> {
  const { isDecrypted: decryptStatus, plainText, htmlBody } = storedTexts(letter, accountId);
  const { attachments, htmlInlineAttachments } = letter;
  const containAttachments = attachments.length;
  // If the account forbids storing decrypted text, `storedTexts` returns the placeholder, and the
  // row keeps its texts and status. The attachments are still passed on below.
  if (decryptStatus)
    dataBase.updateDecryptResult(previewId, { decryptStatus, plainText, htmlBody, containAttachments });
  // The problems that saving returns are reported and not thrown, so the signature is still
  // checked.
  reportAll(await saveMessageAttachments(previewId, attachments, true, htmlInlineAttachments), CHECKING);
}

function keepText(previewId: number, letter: ParsedMessage): void {
  const { PlainTextRendering: plainText, HtmlRendering: htmlBody, attachments } = letter;
  const texts = { plainText, htmlBody, containAttachments: attachments.length };
  dataBase.updateDecryptResult(previewId, { decryptStatus: false, ...texts });
}

type Signature = Pick<
  SmimeCheckResult,
  'verifyResult' | 'verifyTime' | 'signingTime' | 'signCertSaveStatus' | 'signCertStatus' | 'signer'
>;

/**
 * Also the base for a signature without a signer certificate, where `verifySign` replaces the
 * result and the times.
 */
const UNSIGNED: Signature = {
  verifyResult: false,
  verifyTime: '',
  signCertSaveStatus: false,
  signCertStatus: false,
};

async function verifySign(previewId: number, letter: ParsedMessage): Promise<Signature> {
  const { verifyResult, signerCertificate } = letter;
  const signingTime = letter.signingTime?.toISOString();
  const verifyTime = dataBase.updateVerifyResult(previewId, verifyResult, signingTime);
  if (!signerCertificate) return { ...UNSIGNED, verifyResult, verifyTime, signingTime };
  // The stored signer is read before `saveSigner` below writes the new one.
  const signer = await signerOf(letter, storedSigner(previewId));
  if (!saveSigner(previewId, signer))
    throw failure({
      title: 'Не удалось сохранить сертификат из сообщения',
      text: 'verifyAndDecryptSmimeMessage: saveSignerCert: false',
    });
  // Without a signer the status is false. With two signers, one valid and one not, it is false
  // too.
  const signCertStatus = signer !== undefined && signersOf(signer).every(({ status }) => status);
  return { verifyResult, verifyTime, signingTime, signCertSaveStatus: true, signCertStatus, signer };
}
