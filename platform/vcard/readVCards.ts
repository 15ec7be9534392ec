import { isUtf8 } from 'node:buffer';
import { decode } from 'iconv-lite';
import { Charsets } from '../text/Charsets';
import { unfoldLines, type Head, type RawProperty } from './unfoldLines';
import { escapeUriCommas, type VCard, type VCardProperty } from './VCard';

/**
 * Reads cards of versions 2.1 to 4.0 and converts them to 4.0. A damaged line does not affect the rest of its card or other
 * cards. Throws if there is no card.
 */
export function readVCards(source: Uint8Array | string): VCard[] {
  const whole = typeof source === 'string' ? source : decodeWhole(source);
  const reader = whole === undefined ? bytesReader(source as Uint8Array) : textReader(whole);
  const cards = unfoldLines(reader.text, reader.plain).map((card) =>
    card.map((one) => toProperty(one, reader)),
  );
  if (cards.length === 0) throw new Error('В файле нет ни одной карточки vCard');
  return cards;
}

/** Converts between the text of a file and its bytes. */
interface Reader {
  readonly text: string;
  readonly charsets: Charsets;
  toBytes(value: string): Buffer;
  /** Decodes a value that is neither quoted-printable nor base64. */
  plain(value: string, charset?: string): string;
}

/** The text of a file in UTF-8 or UTF-16; undefined if it has another charset or several. */
function decodeWhole(bytes: Uint8Array): string | undefined {
  const hasMark = (bytes[0] === 0xff && bytes[1] === 0xfe) || (bytes[0] === 0xfe && bytes[1] === 0xff);
  if (hasMark || bytes[0] === 0 || bytes[1] === 0) return decode(bytes, 'utf-16');
  return isUtf8(bytes) ? Buffer.from(bytes).toString() : undefined;
}

function textReader(text: string): Reader {
  const toBytes = (value: string): Buffer => Buffer.from(value);
  return { text, toBytes, charsets: charsetsOf(text, toBytes), plain: (value) => value };
}

/** For files whose values may have different charsets: `text` holds one byte per character until each value is decoded. */
function bytesReader(bytes: Uint8Array): Reader {
  const text = Buffer.from(bytes)
    .toString('latin1')
    .replace(/^\xef\xbb\xbf/, '');
  const toBytes = (value: string): Buffer => Buffer.from(value, 'latin1');
  const charsets = charsetsOf(text, toBytes);
  const plain = (value: string, charset?: string): string =>
    /[^\0-\x7f]/.test(value) ? charsets.decode(toBytes(value), charset) : value;
  return { text, toBytes, charsets, plain };
}

const charsetsOf = (text: string, toBytes: (value: string) => Buffer): Charsets =>
  new Charsets(function* () {
    for (const [word] of text.matchAll(/(?:[^\0-\x7f]|=[89A-F][0-9A-F]){1,99}/gi))
      yield unquote(toBytes(word));
  });

/** Decodes quoted-printable (RFC 2045, 6.7) in place. Invalid escapes stay as they are. */
function unquote(bytes: Buffer): Buffer {
  let length = 0;
  for (let i = 0; i < bytes.length; i++) {
    const value = bytes[i] === 0x3d ? 16 * digit(bytes[i + 1]) + digit(bytes[i + 2]) : NaN;
    bytes[length++] = value >= 0 ? value : bytes[i]!;
    if (value >= 0) i += 2;
  }
  return bytes.subarray(0, length);
}

/** The value of a hexadecimal digit, NaN for any other character. */
function digit(code = 0): number {
  if (code >= 0x30 && code <= 0x39) return code - 0x30;
  const letter = code & ~0x20;
  return letter >= 0x41 && letter <= 0x46 ? letter - 0x37 : NaN;
}

/** Whether the value is base64 data. Some programs do not name this encoding, others name it for a URL, too. */
const isData = (value: string, encoding: Head['encoding']): boolean =>
  encoding === 'base64' ? !/^\w+:/.test(value) : value.length > 100 && !/[^A-Za-z0-9+/=]/.test(value);

function toProperty({ head, pieces }: RawProperty, reader: Reader): VCardProperty {
  const written = pieces.join('');
  const { name, group, encoding, mediaType } = head;
  const value =
    mediaType && isData(written, encoding)
      ? escapeUriCommas(`data:${mediaType};base64,${written.replace(/[ \t]/g, '')}`)
      : valueOf(written, head, reader);
  // The value of an unknown property stays base64, so the parameter that says so must stay, too.
  const parameters =
    encoding === 'base64' && isUnknown(name) ? { ...head.parameters, ENCODING: ['b'] } : head.parameters;
  return group ? { name, group, parameters, value } : { name, parameters, value };
}

const isUnknown = (name: string): boolean => name.startsWith('X-');

function valueOf(written: string, { name, encoding, charset, mediaType }: Head, reader: Reader): string {
  // Some programs wrongly label the URL of a photo as base64, so return it undecoded. Real base64 data of photos and other media
  // (those with a `mediaType`) does not get here, because `toProperty` handles it.
  if (encoding === 'text' || (encoding === 'base64' && mediaType)) return reader.plain(written, charset);
  if (encoding === 'base64' && isUnknown(name)) return written;
  const bytes =
    encoding === 'base64'
      ? Buffer.from(written, 'base64')
      : unquote(reader.toBytes(written.replace(/=$/, '')));
  return reader.charsets.decode(bytes, charset).replace(/\r?\n|\r/g, '\\n');
}
