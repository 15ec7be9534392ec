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
import { isUnreliableCharset } from '../../text/Charsets';
import { isOutOfResources } from '../isOutOfResources';
import { addressTexts } from './addresses';
import { dateOf } from './dateOf';
import { fieldValue, headerOf, MAX_HEADER, MAX_PART_HEADER, type Field } from './fields';
import { isHtmlTooComplex } from './isHtmlTooComplex';
import {
  beginningOf,
  toLetterSource,
  concatStreams,
  MAX_IN_MEMORY,
  piecesOf,
  wholeOf,
  type LetterSource,
  type SourceRange,
} from './LetterSource';
import { bareMessageId } from './messageId';
import { readableFields, readableName } from './readableFields';
import { readableText } from './textOfHtml';
import { textToHtml } from './textToHtml';
import { CharsetDetectingStream } from './CharsetDetectingStream';
import { limitCombiningMarks } from '../../text/limitCombiningMarks';

export interface MessageHeader {
  /** Undefined if it is missing or cannot be read. */
  readonly date?: Date;
  /** Addresses have the form "anna@office.ru" or "Анна <anna@office.ru>". */
  readonly sender: string;
  readonly from: string;
  readonly to: readonly string[];
  readonly cc: readonly string[];
  readonly bcc: readonly string[];
  readonly replyTo: readonly string[];
  readonly subject: string;
  /** This and the ids below have no angle brackets. */
  readonly messageID: string;
  readonly inReplyTo: readonly string[];
  readonly references: readonly string[];
  /** Returns the unfolded value of any header field; empty if there is none. */
  extraHeaderValueForName(name: string): string;
}

export type Attachment = LetterSource & {
  /** Never empty, and without slashes and control characters. It may still be invalid as a file name, for example on Windows. */
  readonly filename: string;
  readonly mimeType: string;
  readonly size: number;
  /** The HTML text may refer to this part by "cid:" and this id. */
  readonly contentID?: string;
};

export interface ReadMessage {
  readonly header: MessageHeader;
  readonly attachments: readonly Attachment[];
  /** Attachments that the HTML text shows. */
  readonly htmlInlineAttachments: readonly Attachment[];
  /** Untrusted: written by the sender. */
  readonly HtmlRendering: string;
  readonly PlainTextRendering: string;
}

/** In bytes, for all attachments of a letter together. Further ones are kept in files. */
const MAX_ATTACHED_IN_MEMORY = 4 << 20;
/** In bytes. A letter with more text is shown as an attachment. */
const MAX_TEXT = 16 << 20;
const MAX_FIELD = 1 << 16;
const MAX_FIELDS = 200;
/** Some people do send thousands of files in one letter. */
const MAX_PARTS = 10_000;
/** The parser compares each line that looks like a boundary with those of all enclosing parts, so deep nesting is slow. */
const MAX_DEPTH = 200;

/** Parses a letter with these header fields and this body. If that fails, returns the whole letter as its only attachment. */
export async function readMessage(
  fields: readonly Field[],
  body: SourceRange,
  folder: string,
): Promise<ReadMessage> {
  try {
    return await parse(fields, body, folder);
  } catch (error) {
    if (isOutOfResources(error)) throw error;
    const sane = fields.filter(({ text }) => text.length < MAX_FIELD).slice(0, MAX_FIELDS);
    const empty = await parse(sane, { ...body, end: body.start }, folder);
    const source = await toLetterSource(concatStreams(headerOf(fields), '\r\n', piecesOf(body)), folder);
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

/** Methods of `MailParser` that its types leave out. */
const inner = MailParser.prototype as unknown as {
  createNode(part: Part): unknown;
  getDecoder(): Decoder;
};

/** Set as the charset of parts without a reliable label, so that `getDecoder` guesses it. */
const UNLABELLED = { text: 'unlabelled-text', page: 'unlabelled-page' } as const;

class Parser extends MailParser {
  declare private readonly hasText: boolean;
  declare private readonly hasHtml: boolean;
  /** Splits the letter into lines. Destroy this stream to stop parsing: it would keep running if only the parser ended. */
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

  /** The library's version is very slow: it encodes every Cyrillic letter as a character reference. */
  override textToHtml = textToHtml;

  /** Overridden because the library adds text files to the text of the letter unless they are marked as attachments. */
  createNode(part: Part): unknown {
    const depth = part.parentNode ? (this.depths.get(part.parentNode) ?? 0) + 1 : 0;
    this.depths.set(part, depth);
    // Limits the headers of parts only: the header of the letter itself, which may name ten thousand recipients, is already read.
    this.splitter.maxHeadSize = MAX_PART_HEADER;
    if (depth > MAX_DEPTH) this.splitter.destroy(new Error('Too many parts within one another'));
    const isAmongFiles = part.parentNode && part.parentNode.multipart === 'mixed';
    // The first text is the letter itself, even if it has a file name.
    if (part.filename && isAmongFiles && (this.hasText || this.hasHtml)) part.disposition = 'attachment';
    if (isUnreliableCharset(part.charset || ''))
      part.charset = part.contentType === 'text/html' ? UNLABELLED.page : UNLABELLED.text;
    return inner.createNode.call(this, part);
  }

  /** Overridden because the library reads text as UTF-8 if it has no charset label or is labelled as UTF-8 by mistake. */
  getDecoder(): Decoder {
    const { decodeStream } = inner.getDecoder.call(this);
    return {
      decodeStream: (charset) => {
        const isPage = charset === UNLABELLED.page;
        if (!isPage && charset !== UNLABELLED.text) return decodeStream(charset);
        return new CharsetDetectingStream(
          isPage,
          this.fields.map(({ text }) => Buffer.from(text, 'latin1')),
        );
      },
    };
  }
}

async function parse(fields: readonly Field[], body: SourceRange, folder: string): Promise<ReadMessage> {
  const parser = new Parser(fields);
  let headers: Headers = new Map();
  parser.once('headers', (all) => (headers = all));
  const attachments = new Attachments(folder);
  let text: MessageText = { type: 'text' };
  const header = withAllAuthors(await readableFields({ fields, body }));
  const letter = concatStreams(headerOf(header), '\r\n', piecesOf(body));
  const takeParts = async () => {
    for await (const part of parser as AsyncIterable<AttachmentStream | MessageText>)
      if (part.type === 'text') text = part;
      else await attachments.take(part);
  };
  await Promise.all([pipeline(withoutEndlessText(letter, attachments), parser), takeParts()]);
  // A multipart letter without a boundary, or cut off before its first part, would look empty. `readMessage` catches this error
  // and returns the whole letter as an attachment.
  if (parser.hasNoText && attachments.list.length === 0 && !(await isBlank(body)))
    throw new Error('There are no parts');
  const { html = '', text: plain = '' } = text;
  const seen = readableText(html);
  const isPage = Boolean(seen || !plain || PICTURE.test(html)) && !isHtmlTooComplex(html);
  const shown = idsShownIn(isPage ? html : '');
  // The text shows only the first attachment with an id. Some programs give all files the same id, so the others must stay in the
  // list of attachments.
  const pictures = new Set(
    attachments.list.filter(
      ({ contentID = '', mimeType, filename }) =>
        (SHOWN_TYPE.test(mimeType) || SHOWN_NAME.test(filename)) && shown.delete(contentID),
    ),
  );
  return {
    header: toHeader(fields, headers),
    attachments: attachments.list.filter(
      (part) => !pictures.has(part) && !(seen && ALTERNATIVE_PAGE.test(part.mimeType)),
    ),
    htmlInlineAttachments: [...pictures],
    HtmlRendering: isPage ? html : textToHtml(seen || plain),
    PlainTextRendering: limitCombiningMarks(seen || plain),
  };
}

/**
 * Merges several From fields into one. The parser reads only one of them, perhaps not the one that the server has checked for
 * forgery.
 */
function withAllAuthors(fields: readonly Field[]): readonly Field[] {
  const all = fields.filter(({ name }) => name === 'from');
  if (all.length < 2) return fields;
  const values = all.map(({ text }) => text.slice(text.indexOf(':') + 1).trim()).filter(Boolean);
  const text = `From: ${[...new Set(values)].join(', ')}`;
  return [...fields.filter(({ name }) => name !== 'from'), { name: 'from', text }];
}

const isBlank = async (body: SourceRange): Promise<boolean> =>
  !/\S/.test((await beginningOf(body, MAX_FIELD)).toString('latin1'));

/** The attachments of one letter. Small ones are kept in memory up to a common limit, all others in files. */
class Attachments {
  readonly list: Attachment[] = [];
  /** Bytes of all attachments so far. */
  size = 0;
  private inMemory = 0;

  constructor(private readonly folder: string) {}

  async take(part: AttachmentStream): Promise<void> {
    const before = this.size;
    const room = Math.min(MAX_IN_MEMORY, MAX_ATTACHED_IN_MEMORY - this.inMemory);
    const source = await toLetterSource(this.count(part.content), this.folder, room);
    const size = this.size - before;
    if ('content' in source) this.inMemory += size;
    this.list.push({ ...source, size, ...describe(part) });
    // The parser waits for this call before it continues.
    part.release?.();
  }

  private async *count(pieces: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
    for await (const piece of pieces) {
      this.size += piece.length;
      yield piece;
    }
  }
}

/** In bytes. The parser gets the letter in chunks of this size, because it can only be stopped between two chunks. */
const PIECE = 1 << 16;

/** Throws if the letter has too much text, because the parser keeps all text in memory. */
async function* withoutEndlessText(letter: AsyncIterable<Uint8Array>, attachments: Attachments) {
  let read = 0;
  for await (const piece of letter) {
    read += piece.length;
    // Encoding makes an attachment at most three times as long. The rest of the letter is text.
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
  // Certificate files such as "ivanov.p7c" have the same type as encrypted letters, but keep their names.
  const isUsable = given && !/^\.+$/.test(given) && (!isEnvelope || /\.p7[a-z]/i.test(given));
  const usual = isEnvelope ? 'smime.p7m' : `attachment.${detectExtension(contentType)}`;
  return { filename: isUsable ? given : usual, mimeType: contentType, contentID: cid };
}

/** An image, except for tracking pixels, which tell the sender that the letter was opened. */
const PICTURE = /<img\b(?![^>]{0,500}?\b(?:width|height)\s*=\s*["']?[01](?:px)?\b)/i;

/** Copies of the page that newsletters add for AMP mail programs and for watches. */
const ALTERNATIVE_PAGE = /^text\/(x-amp|watch)-html$/i;

/** Images that browsers show inside a text. Scans (TIFF) and technical drawings remain attachments. */
const SHOWN_TYPE = /^image\/(?!tiff|vnd\.(dwg|dxf|djvu|adobe))/i;
const SHOWN_NAME = /\.(png|jpe?g|gif|bmp|webp|svg|ico)$/i;

/** The ids of images that the HTML text shows, such as "cid:logo@office". Links to attachments do not count. */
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
