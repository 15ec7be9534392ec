import { parseMessage, type ParsedMessage } from '../../../../platform/mail/parseMessage';
import type { MailMessage } from '../../../types/mailMessage';
import type { SmimeCheckResult } from '../../../types/mailResults';
import { failure } from '../../failure';
import { inTempSubfolder } from '../../files';
import { reportAll } from '../../report';
import { dataBase } from '../../singletons';
import { letterSource } from './letterSource';
import { saveMessageAttachments } from './saveMessageAttachments';
import { saveSigner, signerOf } from './signer';
import { ENCRYPTED_TEXT, storedTexts } from './storedTexts';

export const CHECKING = {
  functionName: 'verifyAndDecryptSmimeMessage',
  title: 'Не удалось обновить сообщение',
  service: 'Почта',
  operation: 'Проверка и расшифровка',
};

/** Checks the signature of a stored letter again, and opens it with the keys that are there by now. */
export async function verifyAndDecryptSmimeMessage({
  id,
  Message_ID,
  Folder_ID,
}: Pick<MailMessage, 'id' | 'Message_ID' | 'Folder_ID'>): Promise<SmimeCheckResult> {
  const shown = dataBase.getPreviewById(id)?.htmlBody;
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
    if (decryptResult && row.decryptStatus !== 1) await keepDecrypted(id, row.accountId ?? 0, letter);
    const signature = isSigned ? await verifySign(id, letter) : UNSIGNED;
    return {
      operationStatus: true,
      isSigned,
      ...signature,
      // The signature says nothing of another text that the window still shows.
      verifyResult: signature.verifyResult && shown === row.htmlBody,
      isEncrypted,
      decryptResult,
      containFiles: isEncrypted ? attachments.length : 0,
      ...(isEncrypted && {
        content: decryptResult ? letter.PlainTextRendering : ENCRYPTED_TEXT,
        contentHtml: decryptResult ? letter.HtmlRendering : ENCRYPTED_TEXT,
      }),
    };
  });
}

async function keepDecrypted(previewId: number, accountId: number, letter: ParsedMessage): Promise<void> {
  const { isDecrypted: decryptStatus, plainText, htmlBody } = storedTexts(letter, accountId);
  const { attachments, htmlInlineAttachments } = letter;
  const containAttachments = attachments.length;
  if (decryptStatus)
    dataBase.updateDecryptResult(previewId, { decryptStatus, plainText, htmlBody, containAttachments });
  reportAll(await saveMessageAttachments(previewId, attachments, true, htmlInlineAttachments), CHECKING);
}

type Signature = Pick<
  SmimeCheckResult,
  'verifyResult' | 'verifyTime' | 'signCertSaveStatus' | 'signCertStatus'
>;

const UNSIGNED: Signature = {
  verifyResult: false,
  verifyTime: '',
  signCertSaveStatus: false,
  signCertStatus: false,
};

async function verifySign(previewId: number, letter: ParsedMessage): Promise<Signature> {
  const { verifyResult, signerCertificate } = letter;
  const verifyTime = dataBase.updateVerifyResult(previewId, verifyResult);
  if (!signerCertificate) return { ...UNSIGNED, verifyResult, verifyTime };
  const signer = await signerOf(signerCertificate);
  if (!saveSigner(previewId, signer))
    throw failure({
      title: 'Не удалось сохранить сертификат из сообщения',
      text: 'verifyAndDecryptSmimeMessage: saveSignerCert: false',
    });
  return { verifyResult, verifyTime, signCertSaveStatus: true, signCertStatus: signer?.status ?? false };
}
