import { randomUUID } from 'node:crypto';
import type { LetterSource } from '../../../../../platform/mail/mime/LetterSource';
import type { MessageHeader } from '../../../../../platform/mail/mime/readMessage';
import type { ParsedMessage } from '../../../../../platform/mail/parseMessage';
import { FolderFlag } from '../../../../constants';
import { getEmail } from '../../../../shared/mail/addresses';
import type { MessagePreview } from '../../../../types/messagePreview';
import { dataBase } from '../../../singletons';
import { sourceRecord } from '../../letters/sourceRecord';
import { storedTexts } from '../../letters/storedTexts';
import { addressesToString } from '../../sessions/addressesToString';
import { arrivalDate } from '../processing/allowedRuleActions';

/** Values of a letter's database row that are not part of the letter itself. */
export interface Arrival extends Pick<
  MessagePreview,
  'accountId' | 'folderId' | 'UID' | 'uidValidity' | 'popUID' | 'allFlags' | 'localMessage' | 'isReport'
> {
  readonly folderFlags: number;
}

/**
 * Whether a program has sent the letter from the account's own address (RFC 3834). Such letters are stored without References, so
 * that no conversation ends with the user's absence notice.
 */
const isOwnAutomaticLetter = (header: MessageHeader, accountId: number): boolean =>
  /^(?!no\b)./i.test(header.extraHeaderValueForName('Auto-Submitted')) &&
  getEmail(header.from).toLowerCase() === dataBase.getMailAccount(accountId).email?.toLowerCase();

const toBit = (isOn: boolean): number => (isOn ? 1 : 0);

/** Returns the database row for a letter from a server, with its source. */
export function letterRecord(source: LetterSource, letter: ParsedMessage, arrival: Arrival): MessagePreview {
  const { header, isSigned, verifyResult, isEncrypted, signingTime } = letter;
  const { folderFlags, ...place } = arrival;
  const { plainText, htmlBody, isDecrypted } = storedTexts(letter, arrival.accountId);
  const now = new Date().toISOString();
  const wantsReceipt = header.extraHeaderValueForName('Disposition-Notification-To') !== '';
  return {
    ...place,
    // Printers and other devices send letters without a date. These get the date of their arrival.
    date: (header.date ?? arrivalDate(header.extraHeaderValueForName))?.toISOString() ?? now,
    sender: header.sender,
    subject: header.subject,
    from: header.from,
    replyTo: addressesToString(header.replyTo),
    to: addressesToString(header.to),
    cc: addressesToString(header.cc),
    bcc: addressesToString(header.bcc),
    messageId: header.messageID || randomUUID(),
    inReplyTo: header.inReplyTo[0] ?? '',
    references: isOwnAutomaticLetter(header, arrival.accountId) ? [] : header.references,
    plainText,
    htmlBody,
    tag: 0,
    isSigned: toBit(isSigned),
    verifyStatus: toBit(verifyResult),
    signingTime: signingTime?.toISOString() ?? '',
    verifyTime: now,
    isEncrypted: toBit(isEncrypted),
    decryptStatus: toBit(isDecrypted),
    enableDeliveryReport: 0,
    enableReadReport: toBit(wantsReceipt && (folderFlags & FolderFlag.FolderFlagSentMail) !== 0),
    sendReadReceipt: toBit(wantsReceipt && (folderFlags & FolderFlag.FolderFlagInbox) !== 0),
    recipientsOfDeliveryReport: '',
    recipientsOfReadReport: '',
    messageValue: { ...sourceRecord(source), decryptedContent: htmlBody },
  };
}
