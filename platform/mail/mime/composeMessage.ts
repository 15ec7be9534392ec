import { randomUUID } from 'node:crypto';
import type { MailComposerAttachment } from 'nodemailer/lib/mail-composer';
import { parseAddress } from './addresses';
import { crlfPieces } from './crlf';
import { gather, piecesOf, wholeOf, type LetterSource } from './LetterSource';

/** What a letter says of itself. Addresses are bare, or a name and the address in angle brackets. */
export interface NewHeader {
  readonly date: Date;
  readonly sender: string;
  readonly from: string;
  readonly to: readonly string[];
  readonly cc: readonly string[];
  /** Only of drafts: all readers of a letter that is sent would see it. */
  readonly bcc?: readonly string[];
  readonly replyTo: readonly string[];
  readonly subject: string;
  readonly userAgent: string;
  /** Ids stand without their brackets. */
  readonly messageID: string;
  readonly inReplyTo: readonly string[];
  readonly references: readonly string[];
  readonly extraHeaders?: Readonly<Record<string, string>>;
}

export type NewAttachment = LetterSource & {
  readonly filename: string;
  readonly mimeType?: string;
  /** Of parts that the HTML text shows as "cid:" and this id. */
  readonly contentID?: string;
};

export interface NewMessage {
  readonly header: NewHeader;
  readonly htmlBody?: string;
  readonly textBody?: string;
  readonly attachments: readonly NewAttachment[];
  readonly relatedAttachments: readonly NewAttachment[];
}

/** An id that no other letter has. */
export const newMessageId = (address: string): string =>
  `${randomUUID()}@${parseAddress(address).address.split('@').at(-1)}`;

/** The library would write addresses among them in its own way. */
const asTheyStand = (fields: Readonly<Record<string, string>> = {}) =>
  Object.fromEntries(
    Object.entries(fields).map(([name, value]) => [
      name,
      { prepared: /^[ -~]*$/.test(value), foldLines: true, value },
    ]),
  );

const bracketed = (id: string): string => `<${id}>`;

const MAX_LINE = 998;

/**
 * RFC 2046, 5.2.1: a letter within a letter is never encoded, so it has to pass as it is through any program on its way. Lines
 * that do not end with CR LF would, and a signature beside the file would then be wrong.
 */
async function mayStayPlain(attachment: NewAttachment): Promise<boolean> {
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
  const isPlain = isLetter && (await mayStayPlain(attachment));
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

/** Writes a letter so that no program on its way has a reason to change it. A large one becomes a file in the folder. */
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
    headers: { 'User-Agent': header.userAgent, ...asTheyStand(header.extraHeaders) },
    text: textBody,
    html: htmlBody,
    attachments: await Promise.all([...relatedAttachments, ...attachments].map(toPart)),
    encoding: 'base64',
    disableUrlAccess: true,
  });
  const letter = composer.compile();
  letter.keepBcc = true;
  return gather(crlfPieces(letter.createReadStream() as AsyncIterable<Buffer>), folder);
}
