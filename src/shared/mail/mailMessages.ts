import type { LetterSigner, MailMessage, NewMessageParams } from '../../types/mailMessage';
import type { StoredPreview } from '../../types/messagePreview';
import { splitAddresses } from './addresses';

export const PREVIEW_LENGTH = 400;

/** Initial values of properties that the window sets later. */
const DEFAULTS = {
  attributesId: 0,
  isRemoved: false,
  tag: '',
  groupName: [],
  groupEmails: [],
  profilePhoto: '',
  mailRead: false,
} as const;

export const initNewMessage = ({
  Message_ID,
  profileId,
  To = [],
  groupName = [],
  groupEmails = [],
  chosenGroupId,
  enableDeliveryReport = false,
  enableReadReport = false,
}: NewMessageParams): MailMessage => ({
  ...DEFAULTS,
  id: 0,
  threadId: 0,
  Date: '',
  Subject: '',
  From: '',
  Reply_To: [],
  To,
  Cc: [],
  Bcc: [],
  Message_ID,
  Folder_ID: 1,
  In_Reply_To: '',
  References: [],
  preview: '',
  profileId,
  groupName,
  groupEmails,
  ...(chosenGroupId && { chosenGroupId }),
  isViewed: false,
  isDecrypted: false,
  decryptStatus: false,
  isSigned: false,
  verifyStatus: false,
  signingTime: '',
  verifyTime: '',
  containFiles: 0,
  content: '<p></p>\n',
  enableDeliveryReport,
  enableReadReport,
  sendReadReceipt: false,
  localMessage: false,
});

const listOf = (addresses: string | null): string[] => splitAddresses(addresses ?? '');

function certificateOf(text: string | null): LetterSigner | undefined {
  if (!text) return undefined;
  try {
    return JSON.parse(text) as LetterSigner;
  } catch (error) {
    console.error('Certificate json parse error:', error);
    return undefined;
  }
}

type PreviewWithChain = StoredPreview & {
  readonly chainLength?: number | null;
  readonly chainUnread?: number | null;
};

/** Converts stored letters to the form of the window, in the same order. */
export const previewToMail = (rows: readonly PreviewWithChain[]): MailMessage[] => rows.map(toMail);

const toMail = (row: PreviewWithChain): MailMessage => ({
  ...DEFAULTS,
  // No letter has the id 0, so an action on a row without an id cannot affect another letter.
  id: row.id || 0,
  threadId: row.threadId || 0,
  Date: row.date,
  Subject: row.subject,
  From: row.from,
  Reply_To: listOf(row.replyTo),
  // `To` is undefined if `row.to` is null, and [''] if it is an empty text, so code that reads `To` must skip empty recipients.
  To: row.to ? splitAddresses(row.to) : row.to?.split(', '),
  Cc: listOf(row.cc),
  Bcc: listOf(row.bcc),
  Message_ID: row.messageId,
  Folder_ID: row.folderId,
  In_Reply_To: row.inReplyTo,
  References: row.references,
  preview: (row.isDraft ? row.plainText : row.plainText?.slice(0, PREVIEW_LENGTH)) ?? '',
  profileId: row.accountId ?? 0,
  // In a list of conversations, the row stands for a whole conversation. It counts as read if all its letters are read.
  isViewed: typeof row.chainUnread === 'number' ? row.chainUnread === 0 : row.isViewed === 1,
  isDecrypted: row.isEncrypted === 1,
  decryptStatus: row.decryptStatus === 1,
  reDecrypted: false,
  isSigned: row.isSigned === 1,
  verifyStatus: Boolean(row.verifyStatus),
  signingTime: row.signingTime ?? '',
  verifyTime: row.verifyTime ?? '',
  reVerifyed: false,
  // While a letter is being stored (`containAttachments` is null), its signer is unknown, and its signature must not be shown as
  // invalid.
  checkFailure:
    row.isSigned === 1 && row.containAttachments === null ? 'Письмо ещё обрабатывается' : undefined,
  containFiles: row.containAttachments ?? 0,
  certificate: certificateOf(row.signerCert),
  content: row.htmlBody,
  chainLength: row.chainLength,
  enableDeliveryReport: Boolean(row.enableDeliveryReport),
  recipientsOfDeliveryReport: row.recipientsOfDeliveryReport,
  enableReadReport: Boolean(row.enableReadReport),
  recipientsOfReadReport: row.recipientsOfReadReport,
  sendReadReceipt: Boolean(row.sendReadReceipt),
  localMessage: Boolean(row.localMessage),
  ...(row.isUnfiled && { isUnfiled: true }),
});
