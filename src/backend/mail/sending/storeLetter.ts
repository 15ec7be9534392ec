import { detectMimeType } from 'nodemailer/lib/mime-funcs';
import { addressText, parseAddress } from '../../../../platform/mail/mime/addresses';
import type { NewAttachment, NewMessage } from '../../../../platform/mail/mime/composeMessage';
import { wholeOf } from '../../../../platform/mail/mime/LetterSource';
import type { Attachment } from '../../../../platform/mail/mime/readMessage';
import { MessageFlag } from '../../../constants';
import type { ErrorMsg } from '../../../types/errors';
import type { MessagePreview } from '../../../types/messagePreview';
import { base64Of } from '../../crypto/pkiItems';
import { asErrorMsg } from '../../failure';
import { waitAtMost } from '../../concurrency';
import { certStore, dataBase } from '../../singletons';
import { saveMessageAttachments } from '../letters/attachments';
import { saveSigner, signerOf } from '../letters/signer';
import { sourceRecord } from '../letters/sourceRecord';
import { serverFolder } from '../server/serverFolders';
import { addressesToString } from '../sessions/addressesToString';
import { joinConversations } from '../sync/processing/joinConversations';
import { nonEmptyAddresses } from './buildMessage';
import { signingCertificateOf as ownCertificate } from './certificates';
import type { WrittenLetter } from './writeLetter';

const ENCRYPTED = 'Сообщение зашифровано';

/** Whether the store gets only the encrypted letter, without its decrypted text and attachments. */
const staysEncrypted = ({ params, account }: WrittenLetter): boolean =>
  params.encrypted && account.inEncryptedForm === 1;

/**
 * Joins addresses in the form that the store uses. `addressText` removes commas from names, because a comma separates the
 * addresses.
 */
const people = (addresses: readonly string[]): string =>
  addressesToString(addresses.map((address) => addressText(parseAddress(address))));

const flagsOf = (isDraft: boolean): number =>
  isDraft ? MessageFlag.MessageFlagSeen | MessageFlag.MessageFlagDraft : MessageFlag.MessageFlagSeen;

function toPreview(letter: WrittenLetter, folderId: number): MessagePreview {
  const { params, account, message, source, isSignatureRight } = letter;
  const { header, textBody = '', htmlBody = '' } = message;
  const isSealed = staysEncrypted(letter);
  const html = isSealed ? ENCRYPTED : htmlBody;
  return {
    date: header.date.toISOString(),
    sender: header.sender,
    subject: header.subject,
    from: people([header.from]),
    replyTo: people(header.replyTo),
    to: people(header.to),
    cc: people(header.cc),
    // A sent letter must not name its Bcc recipients, so only this row has them.
    bcc: people(nonEmptyAddresses(params.message.Bcc)),
    messageId: header.messageID,
    inReplyTo: header.inReplyTo[0] ?? '',
    // As in `letterRecord`, an automatic letter joins no conversation until somebody answers it.
    references: header.extraHeaders?.['Auto-Submitted'] ? [] : header.references,
    folderId,
    UID: 0,
    popUID: '',
    plainText: isSealed ? ENCRYPTED : textBody,
    htmlBody: html,
    accountId: account.id,
    tag: 0,
    allFlags: flagsOf(params.isDraft),
    isSigned: params.sign ? 1 : 0,
    verifyStatus: Number(isSignatureRight),
    signingTime: new Date().toISOString(),
    verifyTime: '',
    // Set even if the text is stored decrypted, so that the program also encrypts replies to the letter.
    isEncrypted: Number(params.encrypted),
    decryptStatus: Number(params.encrypted && !isSealed),
    enableDeliveryReport: Number(params.message.enableDeliveryReport),
    enableReadReport: Number(params.message.enableReadReport),
    recipientsOfDeliveryReport: '',
    recipientsOfReadReport: '',
    sendReadReceipt: 0,
    messageValue: { ...sourceRecord(source), decryptedContent: html },
    // The only copy is on this device until the letter is uploaded.
    localMessage: 1,
    isReport: 0,
    signerCert: params.sign ? account.certificate : undefined,
  };
}

async function toAttachment(part: NewAttachment): Promise<Attachment> {
  const { end: size } = await wholeOf(part);
  return { ...part, size, mimeType: detectMimeType(part.filename) };
}

async function storeAttachments(
  previewId: number,
  { attachments, relatedAttachments }: NewMessage,
): Promise<readonly ErrorMsg[]> {
  try {
    const [files, pictures] = await Promise.all(
      [attachments, relatedAttachments].map((parts) => Promise.all(parts.map(toAttachment))),
    );
    return await saveMessageAttachments(previewId, files!, false, pictures!);
  } catch (error) {
    const title = 'Не удалось сохранить приложения к письму';
    return [asErrorMsg(error, 'saveMessageAttachments', { title })];
  }
}

/** Checks the signer's certificate again: the account's settings have the verdict from the day when it was chosen. */
async function judgeSigner(previewId: number, { account }: WrittenLetter): Promise<void> {
  const chosen = ownCertificate(account);
  if (!chosen) return;
  try {
    const signerCertificate = base64Of(certStore.getCertificate(chosen));
    saveSigner(previewId, await signerOf({ signerCertificate }));
  } catch (error) {
    console.error(error);
  }
}

/**
 * How long storing waits for `judgeSigner`. Mostly enough, because the certificate was checked before sending and its OCSP
 * response is cached.
 */
const PATIENCE_MS = 1000;

/** Stores a letter on this device and queues it for `uploadLetter`, unless `isKeptHere` is set. */
export async function storeLetter(
  letter: WrittenLetter,
  folderId: number,
  { isKeptHere = false } = {},
): Promise<{ readonly previewId: number; readonly suberrors: readonly ErrorMsg[] }> {
  const isUnfiled = !isKeptHere && serverFolder(folderId) !== undefined;
  const previewId = await dataBase.messageSave({ ...toPreview(letter, folderId), isUnfiled }, false);
  if (letter.params.sign) await waitAtMost(PATIENCE_MS, judgeSigner(previewId, letter));
  const suberrors: ErrorMsg[] = [];
  if (staysEncrypted(letter)) dataBase.updateMsgAttachCount(previewId, letter.message.attachments.length);
  else suberrors.push(...(await storeAttachments(previewId, letter.message)));
  return { previewId, suberrors: [...suberrors, ...(await joinConversations())] };
}
