import type { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import {
  MailParser,
  type AddressObject,
  type AttachmentStream,
  type Headers,
  type MessageText,
} from 'mailparser';
import { detectExtension } from 'nodemailer/lib/mime-funcs';
import { saysNothing } from '../../text/Charsets';
import { isOutOfResources } from '../isOutOfResources';
import { addressTexts } from './addresses';
import { dateOf } from './dateOf';
import { fieldValue, headerOf, MAX_HEADER, type Field } from './fields';
import { isNestedTooDeep } from './isNestedTooDeep';
import {
  beginningOf,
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
import { readableText } from './textOfHtml';
import { textToHtml } from './textToHtml';
import { UnlabelledText } from './UnlabelledText';
import { limitCombiningMarks } from '../../text/limitCombiningMarks';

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
/** People do send thousands of files in one letter. */
const MAX_PARTS = 10_000;
/** Each line that begins like a boundary is compared with those of all parts around it. */
const MAX_DEPTH = 200;

/** Reads a letter of these fields and this body. One that cannot be read comes with itself as its only attachment. */
export async function readMessage(
  fields: readonly Field[],
  body: Stretch,
  folder: string,
): Promise<ReadMessage> {
  try {
    return await parse(fields, body, folder);
  } catch (error) {
    if (isOutOfResources(error)) throw error;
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
  charset: string | false;
  readonly contentType: string | false;
  readonly filename: string | false;
  readonly parentNode: { readonly multipart: string | false } | false;
}

interface Decoder {
  decodeStream(charset: string): Transform;
}

/** Its types do not tell of these. */
const inner = MailParser.prototype as unknown as {
  createNode(part: Part): unknown;
  getDecoder(): Decoder;
};

/** In the place of a charset's name, where none tells. */
const UNLABELLED = { text: 'unlabelled-text', page: 'unlabelled-page' } as const;

/** Fields of a part tell its type and name. The parser takes seconds for an address list of megabytes. */
const MAX_PART_HEADER = 1 << 18;

class Parser extends MailParser {
  declare private readonly hasText: boolean;
  declare private readonly hasHtml: boolean;
  /** Goes through the lines, and would go on when the parser alone has ended. */
  declare private readonly splitter: Transform & { maxHeadSize: number };
  private readonly depths = new WeakMap<object, number>();

  constructor(private readonly fields: readonly Field[]) {
    super({
      keepDeliveryStatus: true,
      skipTextLinks: true,
      skipHtmlToText: true,
      checksumAlgo: false,
      maxChildNodes: MAX_PARTS,
      maxHeadSize: 2 * MAX_HEADER,
    });
  }

  get hasNoText(): boolean {
    return !this.hasText && !this.hasHtml;
  }

  /** Its own takes longer than all the rest of it: every Cyrillic letter would become a reference. */
  override textToHtml = textToHtml;

  /** Its own takes a text for a paragraph of the letter, although it is a file that is only to be shown with it. */
  createNode(part: Part): unknown {
    const depth = part.parentNode ? (this.depths.get(part.parentNode) ?? 0) + 1 : 0;
    this.depths.set(part, depth);
    // The header of the letter itself, which may name ten thousand recipients, is read by now.
    this.splitter.maxHeadSize = MAX_PART_HEADER;
    if (depth > MAX_DEPTH) this.splitter.destroy(new Error('Too many parts within one another'));
    const isAmongFiles = part.parentNode && part.parentNode.multipart === 'mixed';
    // The first text is the letter itself, whatever stands before it.
    if (part.filename && isAmongFiles && (this.hasText || this.hasHtml)) part.disposition = 'attachment';
    if (saysNothing(part.charset || ''))
      part.charset = part.contentType === 'text/html' ? UNLABELLED.page : UNLABELLED.text;
    return inner.createNode.call(this, part);
  }

  /** Its own takes a text without a charset for UTF-8, and one that is labelled so in any case. */
  getDecoder(): Decoder {
    const { decodeStream } = inner.getDecoder.call(this);
    return {
      decodeStream: (charset) => {
        const isPage = charset === UNLABELLED.page;
        if (!isPage && charset !== UNLABELLED.text) return decodeStream(charset);
        return new UnlabelledText(
          isPage,
          this.fields.map(({ text }) => Buffer.from(text, 'latin1')),
        );
      },
    };
  }
}

async function parse(fields: readonly Field[], body: Stretch, folder: string): Promise<ReadMessage> {
  const parser = new Parser(fields);
  let headers: Headers = new Map();
  parser.once('headers', (all) => (headers = all));
  const attachments = new Attachments(folder);
  let text: MessageText = { type: 'text' };
  const header = withAllAuthors(await readableFields({ fields, body }));
  const letter = joined(headerOf(header), '\r\n', piecesOf(body));
  const takeParts = async () => {
    for await (const part of parser as AsyncIterable<AttachmentStream | MessageText>)
      if (part.type === 'text') text = part;
      else await attachments.take(part);
  };
  await Promise.all([pipeline(withoutEndlessText(letter, attachments), parser), takeParts()]);
  // A letter of several parts that does not say where they begin, or was cut off before the first, would look empty.
  if (parser.hasNoText && attachments.list.length === 0 && !(await isBlank(body)))
    throw new Error('There are no parts');
  const { html = '', text: plain = '' } = text;
  const seen = readableText(html);
  const isPage = Boolean(seen || !plain || PICTURE.test(html)) && !isNestedTooDeep(html);
  const shown = idsShownIn(isPage ? html : '');
  // The text shows the first one of an id. Some programs give all files the same: nobody would see the others.
  const pictures = new Set(
    attachments.list.filter(
      ({ contentID = '', mimeType, filename }) =>
        (SHOWN_TYPE.test(mimeType) || SHOWN_NAME.test(filename)) && shown.delete(contentID),
    ),
  );
  return {
    header: toHeader(fields, headers),
    attachments: attachments.list.filter(
      (part) => !pictures.has(part) && !(seen && OTHER_PAGE.test(part.mimeType)),
    ),
    htmlInlineAttachments: [...pictures],
    HtmlRendering: isPage ? html : textToHtml(seen || plain),
    PlainTextRendering: limitCombiningMarks(seen || plain),
  };
}

/** Of two fields that name the author the parser takes one, and the server that has looked for forgeries may have taken the other. */
function withAllAuthors(fields: readonly Field[]): readonly Field[] {
  const all = fields.filter(({ name }) => name === 'from');
  if (all.length < 2) return fields;
  const values = all.map(({ text }) => text.slice(text.indexOf(':') + 1).trim()).filter(Boolean);
  const text = `From: ${[...new Set(values)].join(', ')}`;
  return [...fields.filter(({ name }) => name !== 'from'), { name: 'from', text }];
}

const isBlank = async (body: Stretch): Promise<boolean> =>
  !/\S/.test((await beginningOf(body, MAX_FIELD)).toString('latin1'));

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

/** Between two of these the parser can stop. It gets letters from files in such pieces, too. */
const PIECE = 1 << 16;

/** The parser keeps all text in memory, so a letter must not have too much of it. */
async function* withoutEndlessText(letter: AsyncIterable<Uint8Array>, attachments: Attachments) {
  let read = 0;
  for await (const piece of letter) {
    read += piece.length;
    // An attachment is longer in the letter than by itself, three times at the most.
    if (read - 3 * attachments.size > MAX_TEXT) throw new Error('There is too much text');
    for (let start = 0; start < piece.length; start += PIECE) yield piece.subarray(start, start + PIECE);
  }
}

function describe({ filename, contentType, cid }: AttachmentStream) {
  const isEnvelope = /^application\/(x-)?pkcs7-mime$/i.test(contentType);
  const given = limitCombiningMarks(readableName(filename))
    .replace(/[\\/]/g, '-')
    .replace(/\p{Cc}/gu, '')
    .trim();
  // Files of certificates, such as "ivanov.p7c", are of the same type.
  const isUsable = given && !/^\.+$/.test(given) && (!isEnvelope || /\.p7[a-z]/i.test(given));
  const usual = isEnvelope ? 'smime.p7m' : `attachment.${detectExtension(contentType)}`;
  return { filename: isUsable ? given : usual, mimeType: contentType, contentID: cid };
}

/** What a page shows by itself, but for dots that tell the sender that his letter was opened. */
const PICTURE = /<img\b(?![^>]{0,500}?\b(?:width|height)\s*=\s*["']?[01](?:px)?\b)/i;

/** Newsletters bring their page once more for programs that run it, and for watches. */
const OTHER_PAGE = /^text\/(x-amp|watch)-html$/i;

/** What browsers show within a text. Scanned papers and drawings of engineers are files to be opened. */
const SHOWN_TYPE = /^image\/(?!tiff|vnd\.(dwg|dxf|djvu|adobe))/i;
const SHOWN_NAME = /\.(png|jpe?g|gif|bmp|webp|svg|ico)$/i;

/** The pictures that the text asks for: "cid:logo@office". What a link leads to is not seen. */
const idsShownIn = (html: string): Set<string> =>
  new Set(
    Array.from(html.matchAll(/(?<!\b(?:href|data)=["']?)\bcid:([^"'\s<>)]+)/gi), ([, id]) => decoded(id!)),
  );

function decoded(id: string): string {
  try {
    return decodeURIComponent(id);
  } catch {
    return id;
  }
}

function toHeader(fields: readonly Field[], headers: Headers): MessageHeader {
  const people = (name: string) =>
    addressTexts(headers.get(name) as AddressObject | AddressObject[] | undefined).map(limitCombiningMarks);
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
    subject: limitCombiningMarks(String(headers.get('subject') ?? '')),
    messageID: bareMessageId(fieldValue(fields, 'message-id')),
    inReplyTo: ids('in-reply-to'),
    references: ids('references'),
    extraHeaderValueForName: (name) =>
      Buffer.from(fieldValue(fields, name.toLowerCase()), 'latin1').toString('utf8'),
  };
}
