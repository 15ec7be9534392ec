import { concatBytes, joinBytes } from '../bytes';
import { BerError, MAX_DEPTH, Tag, childrenOf, octetsOf, type BerValue } from './ber';

/** The tag and length octets before `length` bytes of contents. */
export function derHeader(tag: number, length: number): Uint8Array {
  if (length < 0x80) return Uint8Array.of(tag, length);
  const digits: number[] = [];
  for (let rest = length; rest > 0; rest = Math.floor(rest / 256)) digits.unshift(rest % 256);
  return Uint8Array.of(tag, 0x80 | digits.length, ...digits);
}

export function der(tag: number, ...body: readonly Uint8Array[]): Uint8Array {
  const length = body.reduce((sum, part) => sum + part.length, 0);
  return concatBytes(derHeader(tag, length), ...body);
}

export const derSequence = (...parts: readonly Uint8Array[]): Uint8Array => der(Tag.sequence, ...parts);

/** X.690, 11.6: the elements of a SET OF are sorted by their encodings. */
export function derSetOf(parts: readonly Uint8Array[], tag: number = Tag.set): Uint8Array {
  return der(tag, ...[...parts].sort((a, b) => Buffer.compare(a, b)));
}

/**
 * Limit in bytes, more than signed attributes need. `reencodeAsDer` copies each level of nesting, which could take minutes for
 * larger data.
 */
const MAX_REWRITTEN = 1 << 20;

/** Converts BER to DER: definite lengths, octet strings in one piece, sorted sets. */
export function reencodeAsDer(value: BerValue, depth = 0): Uint8Array {
  if (!(value.tag & 0x20)) return der(value.tag, value.body);
  if (value.tag === (Tag.octetString | 0x20)) return derOctets(octetsOf(value));
  if (depth > MAX_DEPTH || value.raw.length > MAX_REWRITTEN) throw new BerError('Too much to write anew');
  const parts = childrenOf(value).map((part) => reencodeAsDer(part, depth + 1));
  return value.tag === Tag.set ? derSetOf(parts) : der(value.tag, joinBytes(parts));
}

export const derOctets = (bytes: Uint8Array): Uint8Array => der(Tag.octetString, bytes);

export const derBits = (bytes: Uint8Array): Uint8Array => der(Tag.bitString, Uint8Array.of(0), bytes);

/** X.690, 11.2.2: trailing zero bits are omitted. */
export function derNamedBits(bits: readonly number[]): Uint8Array {
  const last = Math.max(...bits, -1);
  const bytes = new Uint8Array(Math.ceil((last + 1) / 8));
  for (const bit of bits) bytes[bit >> 3]! |= 0x80 >> (bit & 7);
  return der(Tag.bitString, Uint8Array.of(bytes.length * 8 - last - 1), bytes);
}

export const derNull = (): Uint8Array => Uint8Array.of(Tag.null, 0);

export const derBoolean = (value: boolean): Uint8Array => Uint8Array.of(Tag.boolean, 1, value ? 0xff : 0);

export function derInteger(value: number | bigint): Uint8Array {
  let rest = BigInt(value);
  const bytes: number[] = [];
  do {
    bytes.unshift(Number(rest & 0xffn));
    rest >>= 8n;
  } while (!(rest === 0n && bytes[0]! < 0x80) && !(rest === -1n && bytes[0]! >= 0x80));
  return der(Tag.integer, Uint8Array.from(bytes));
}

export function derOid(oid: string): Uint8Array {
  const parts = oid.split('.').map(BigInt);
  if (parts.length < 2) throw new TypeError(`An object identifier expected, got "${oid}"`);
  const bytes = [parts[0]! * 40n + parts[1]!, ...parts.slice(2)].flatMap((part) => {
    const digits = [Number(part & 0x7fn)];
    for (let rest = part >> 7n; rest > 0n; rest >>= 7n) digits.unshift(Number(rest & 0x7fn) | 0x80);
    return digits;
  });
  return der(Tag.oid, Uint8Array.from(bytes));
}

export const derUtf8 = (text: string): Uint8Array => der(Tag.utf8String, new TextEncoder().encode(text));

/** The text of a GeneralizedTime, in whole seconds. */
export const timeText = (time: Date): string => `${time.toISOString().replace(/\.\d+Z$|[-:T]/g, '')}Z`;

/** RFC 5280, 4.1.2.5: UTCTime up to the year 2049, GeneralizedTime from 2050. UTCTime has no years before 1950. */
export function derTime(time: Date): Uint8Array {
  const short = time.getUTCFullYear() >= 1950 && time.getUTCFullYear() < 2050;
  const text = timeText(time).slice(short ? 2 : 0);
  return der(short ? Tag.utcTime : Tag.generalizedTime, new TextEncoder().encode(text));
}
