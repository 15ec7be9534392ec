import { pipeline } from 'node:stream/promises';
import {
  MailParser,
  type AddressObject,
  type AttachmentStream,
  type Headers,
  type MessageText,
} from 'mailparser';
import { detectExtension } from 'nodemailer/lib/mime-funcs';
import { addressTexts } from './addresses';
import { dateOf } from './dateOf';
import { fieldValue, headerOf, type Field } from './fields';
import {
  gather,
  joined,
  MAX_IN_MEMORY,
  piecesOf,
  wholeOf,
  type LetterSource,
  type Stretch,
} from './LetterSource';
import { bareMessageId } from './messageId';
import { readableFields, readableName } from './readableFields';
import { textOfHtml } from './textOfHtml';
import { textToHtml } from './textToHtml';

export interface MessageHeader {
  /** Nothing when the letter has none that can be read. */
  readonly date?: Date;
  /** Addresses are bare, or a name and the address in angle brackets. */
  readonly sender: string;
  readonly from: string;
  readonly to: readonly string[];
  readonly cc: readonly string[];
  readonly bcc: readonly string[];
  readonly replyTo: readonly string[];
  readonly subject: string;
  /** Ids stand without their brackets. */
  readonly messageID: string;
  readonly inReplyTo: readonly string[];
  readonly references: readonly string[];
  /** Any field as it was written, in one line; empty when there is none. */
  extraHeaderValueForName(name: string): string;
}

export type Attachment = LetterSource & {
  /** One plain name, whatever the sender has written. */
  readonly filename: string;
  readonly mimeType: string;
  readonly size: number;
  /** The id by which the HTML text shows it. */
  readonly contentID?: string;
};

export interface ReadMessage {
  readonly header: MessageHeader;
  readonly attachments: readonly Attachment[];
  /** Parts that the HTML text shows. */
  readonly htmlInlineAttachments: readonly Attachment[];
  /** From outside: it may hold anything. */
  readonly HtmlRendering: string;
  readonly PlainTextRendering: string;
}

/** All attachments that are kept in memory, together. */
const MAX_ATTACHED_IN_MEMORY = 4 << 20;
/** Nobody reads more; such a letter is shown as a file. */
const MAX_TEXT = 16 << 20;
const MAX_FIELD = 1 << 16;
const MAX_FIELDS = 200;

/** Reads a letter of these fields and this body. One that cannot be read comes with itself as its only attachment. */
export async function readMessage(
  fields: readonly Field[],
  body: Stretch,
  folder: string,
): Promise<ReadMessage> {
  try {
    return await parse(fields, body, folder);
  } catch {
    const sane = fields.filter(({ text }) => text.length < MAX_FIELD).slice(0, MAX_FIELDS);
    const empty = await parse(sane, { ...body, end: body.start }, folder);
    const source = await gather(joined(headerOf(fields), '\r\n', piecesOf(body)), folder);
    const { end: size } = await wholeOf(source);
    return {
      ...empty,
      attachments: [{ ...source, filename: 'letter.eml', mimeType: 'message/rfc822', size }],
    };
  }
}

interface Part {
  disposition: string | false;
  readonly filename: string | false;
  readonly parentNode: { readonly multipart: string | false } | false;
}

/** Its types do not tell of this. */
const inner = MailParser.prototype as unknown as { createNode(part: Part): unknown };

class Parser extends MailParser {
  declare private readonly hasText: boolean;
  declare private readonly hasHtml: boolean;

  /** Its own takes longer than all the rest of it: every Cyrillic letter would become a reference. */
  override textToHtml = textToHtml;

  /** Its own takes a text for a paragraph of the letter, although it is a file that is only to be shown with it. */
  createNode(part: Part): unknown {
    const isAmongFiles = part.parentNode && part.parentNode.multipart === 'mixed';
    // The first text is the letter itself, whatever stands before it.
    if (part.filename && isAmongFiles && (this.hasText || this.hasHtml)) part.disposition = 'attachment';
    return inner.createNode.call(this, part);
  }
}

async function parse(fields: readonly Field[], body: Stretch, folder: string): Promise<ReadMessage> {
  const parser = new Parser({
    keepDeliveryStatus: true,
    skipTextLinks: true,
    skipHtmlToText: true,
    checksumAlgo: false,
  });
  let headers: Headers = new Map();
  parser.once('headers', (all) => (headers = all));
  const attachments = new Attachments(folder);
  let text: MessageText = { type: 'text' };
  const letter = joined(headerOf(await readableFields({ fields, body })), '\r\n', piecesOf(body));
  const takeParts = async () => {
    for await (const part of parser as AsyncIterable<AttachmentStream | MessageText>)
      if (part.type === 'text') text = part;
      else await attachments.take(part);
  };
  await Promise.all([pipeline(withoutEndlessText(letter, attachments), parser), takeParts()]);
  const { html = '', text: plain = '' } = text;
  const shown = idsShownIn(html);
  const isShown = ({ contentID }: Attachment) => contentID !== undefined && shown.has(contentID);
  return {
    header: toHeader(fields, headers),
    attachments: attachments.list.filter((part) => !isShown(part)),
    htmlInlineAttachments: attachments.list.filter(isShown),
    HtmlRendering: html || (plain && textToHtml(plain)),
    PlainTextRendering: readableText(html) || plain,
  };
}

/** Lists and searches see what the reader sees, whatever else the sender has put beside it. */
const readableText = (html: string): string =>
  textOfHtml(html)
    .map((paragraph) => paragraph.replace(/\s+/g, ' ').trim())
    .filter(Boolean)
    .join('\n');

/** The attachments of one letter: small ones in memory, large ones and those that become too many as files. */
class Attachments {
  readonly list: Attachment[] = [];
  /** Bytes of all attachments so far. */
  size = 0;
  private inMemory = 0;

  constructor(private readonly folder: string) {}

  async take(part: AttachmentStream): Promise<void> {
    const before = this.size;
    const room = Math.min(MAX_IN_MEMORY, MAX_ATTACHED_IN_MEMORY - this.inMemory);
    const source = await gather(this.count(part.content), this.folder, room);
    const size = this.size - before;
    if ('content' in source) this.inMemory += size;
    this.list.push({ ...source, size, ...describe(part) });
    // The parser waits for it before it goes on.
    part.release?.();
  }

  private async *count(pieces: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
    for await (const piece of pieces) {
      this.size += piece.length;
      yield piece;
    }
  }
}

/** The parser keeps all text in memory, so a letter must not have too much of it. */
async function* withoutEndlessText(letter: AsyncIterable<Uint8Array>, attachments: Attachments) {
  let read = 0;
  for await (const piece of letter) {
    read += piece.length;
    // An attachment is longer in the letter than by itself, three times at the most.
    if (read - 3 * attachments.size > MAX_TEXT) throw new Error('There is too much text');
    yield piece;
  }
}

function describe({ filename, contentType, cid }: AttachmentStream) {
  const isEnvelope = /^application\/(x-)?pkcs7-mime$/i.test(contentType);
  const given = readableName(filename)
    .replace(/[\\/]/g, '-')
    .replace(/\p{Cc}/gu, '')
    .trim();
  // Files of certificates, such as "ivanov.p7c", are of the same type.
  const isUsable = given && !/^\.+$/.test(given) && (!isEnvelope || /\.p7[a-z]/i.test(given));
  const usual = isEnvelope ? 'smime.p7m' : `attachment.${detectExtension(contentType)}`;
  return { filename: isUsable ? given : usual, mimeType: contentType, contentID: cid };
}

/** The parts that the text asks for: "cid:logo@office". */
const idsShownIn = (html: string): Set<string> =>
  new Set(Array.from(html.matchAll(/\bcid:([^"'\s<>)]+)/gi), ([, id]) => decoded(id!)));

function decoded(id: string): string {
  try {
    return decodeURIComponent(id);
  } catch {
    return id;
  }
}

function toHeader(fields: readonly Field[], headers: Headers): MessageHeader {
  const people = (name: string) =>
    addressTexts(headers.get(name) as AddressObject | AddressObject[] | undefined);
  const ids = (name: string) => {
    const value = fieldValue(fields, name);
    return (value.match(/<[^<>]+>/g) ?? value.split(/\s+/)).map(bareMessageId).filter(Boolean);
  };
  return {
    date: dateOf(fieldValue(fields, 'date')),
    sender: people('sender').join(', '),
    from: people('from').join(', '),
    to: people('to'),
    cc: people('cc'),
    bcc: people('bcc'),
    replyTo: people('reply-to'),
    subject: String(headers.get('subject') ?? ''),
    messageID: bareMessageId(fieldValue(fields, 'message-id')),
    inReplyTo: ids('in-reply-to'),
    references: ids('references'),
    extraHeaderValueForName: (name) =>
      Buffer.from(fieldValue(fields, name.toLowerCase()), 'latin1').toString('utf8'),
  };
}
