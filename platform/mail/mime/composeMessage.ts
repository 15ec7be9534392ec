import { randomUUID } from 'node:crypto';
import type { MailComposerAttachment } from 'nodemailer/lib/mail-composer';
import { parseAddress } from './addresses';
import { crlfPieces } from './crlf';
import { toLetterSource, piecesOf, wholeOf, type LetterSource } from './LetterSource';

/** Addresses have the form "anna@office.ru" or "Анна <anna@office.ru>". */
export interface NewHeader {
  readonly date: Date;
  readonly sender: string;
  readonly from: string;
  readonly to: readonly string[];
  readonly cc: readonly string[];
  /** Drafts only: all recipients of a sent letter could read it. */
  readonly bcc?: readonly string[];
  readonly replyTo: readonly string[];
  readonly subject: string;
  readonly userAgent: string;
  /** This and the ids below have no angle brackets. */
  readonly messageID: string;
  readonly inReplyTo: readonly string[];
  readonly references: readonly string[];
  readonly extraHeaders?: Readonly<Record<string, string>>;
}

export type NewAttachment = LetterSource & {
  readonly filename: string;
  readonly mimeType?: string;
  /** Only for parts that the HTML text shows: it refers to them by "cid:" and this id. */
  readonly contentID?: string;
};

export interface NewMessage {
  readonly header: NewHeader;
  readonly htmlBody?: string;
  readonly textBody?: string;
  readonly attachments: readonly NewAttachment[];
  readonly relatedAttachments: readonly NewAttachment[];
}

export const newMessageId = (address: string): string =>
  `${randomUUID()}@${parseAddress(address).address.split('@').at(-1)}`;

/** `prepared` stops the library from rewriting the addresses in these fields. */
const verbatimFields = (fields: Readonly<Record<string, string>> = {}) =>
  Object.fromEntries(
    Object.entries(fields).map(([name, value]) => [
      name,
      { prepared: /^[ -~]*$/.test(value), foldLines: true, value },
    ]),
  );

const bracketed = (id: string): string => `<${id}>`;

const MAX_LINE = 998;

/**
 * Whether an attached letter can be sent as `message/rfc822`, which must not be encoded (RFC 2046, 5.2.1). Servers may change
 * long lines, 8-bit bytes and bare line ends, and a detached signature of the file would then be invalid.
 */
async function canStayUnencoded(attachment: NewAttachment): Promise<boolean> {
  let length = 0;
  let last = 0;
  for await (const piece of piecesOf(await wholeOf(attachment)))
    for (const byte of piece) {
      if ((byte === 10) !== (last === 13)) return false;
      length = byte === 10 ? 0 : length + 1;
      if (byte > 127 || byte === 0 || length > MAX_LINE) return false;
      last = byte;
    }
  return last !== 13;
}

async function toPart(attachment: NewAttachment): Promise<MailComposerAttachment> {
  const { filename, mimeType = '', contentID } = attachment;
  const isLetter = /^message\//i.test(mimeType) || /\.eml$/i.test(filename);
  const isPlain = isLetter && (await canStayUnencoded(attachment));
  const otherwise = isLetter ? 'application/octet-stream' : mimeType || undefined;
  return {
    filename,
    contentType: isPlain ? 'message/rfc822' : otherwise,
    contentTransferEncoding: isPlain ? '7bit' : 'base64',
    ...(isPlain && { contentDisposition: 'attachment' }),
    cid: contentID,
    ...('file' in attachment ? { path: attachment.file } : { content: Buffer.from(attachment.content) }),
  };
}

/** Writes the letter in a form that servers have no reason to change on its way. A large letter becomes a file in `folder`. */
export async function composeMessage(message: NewMessage, folder: string): Promise<LetterSource> {
  const { header, htmlBody, textBody, attachments, relatedAttachments } = message;
  const { default: MailComposer } = await import('nodemailer/lib/mail-composer');
  const composer = new MailComposer({
    date: header.date,
    sender: parseAddress(header.sender),
    from: parseAddress(header.from),
    to: header.to.map(parseAddress),
    cc: header.cc.map(parseAddress),
    bcc: header.bcc?.map(parseAddress),
    replyTo: header.replyTo.map(parseAddress),
    subject: header.subject,
    messageId: bracketed(header.messageID),
    inReplyTo: header.inReplyTo.map(bracketed).join(' ') || undefined,
    references: header.references.map(bracketed),
    headers: { 'User-Agent': header.userAgent, ...verbatimFields(header.extraHeaders) },
    text: textBody,
    html: htmlBody,
    attachments: await Promise.all([...relatedAttachments, ...attachments].map(toPart)),
    encoding: 'base64',
    disableUrlAccess: true,
  });
  const letter = composer.compile();
  letter.keepBcc = true;
  return toLetterSource(crlfPieces(letter.createReadStream() as AsyncIterable<Buffer>), folder);
}
