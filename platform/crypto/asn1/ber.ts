import { joinBytes, toHex } from '../bytes';

/** One BER or DER value in a byte array. `raw` and `body` are views, not copies. */
export interface BerValue {
  /** The identifier octet: class, constructed bit and number together. */
  readonly tag: number;
  /** The original encoding, including tag and length. Signatures cover these bytes. */
  readonly raw: Uint8Array;
  /** The contents without tag, length and end-of-contents octets. */
  readonly body: Uint8Array;
}

export class BerError extends Error {
  override name = 'BerError';
}

export const Tag = {
  boolean: 0x01,
  integer: 0x02,
  bitString: 0x03,
  octetString: 0x04,
  null: 0x05,
  oid: 0x06,
  enumerated: 0x0a,
  utf8String: 0x0c,
  numericString: 0x12,
  printableString: 0x13,
  teletexString: 0x14,
  ia5String: 0x16,
  utcTime: 0x17,
  generalizedTime: 0x18,
  universalString: 0x1c,
  bmpString: 0x1e,
  sequence: 0x30,
  set: 0x31,
} as const;

/** The tag [n] of a primitive value; `constructedContextTag` returns that of a constructed one. */
export const contextTag = (n: number): number => 0x80 | n;
export const constructedContextTag = (n: number): number => 0xa0 | n;

/** Data nested more deeply is rejected, or else it could overflow the stack. Real certificates and signatures stay below. */
export const MAX_DEPTH = 64;

interface Header {
  readonly tag: number;
  readonly start: number;
  /** Undefined for an indefinite length. */
  readonly length: number | undefined;
}

function readHeader(bytes: Uint8Array, at: number): Header {
  const tag = bytes[at];
  const first = bytes[at + 1];
  if (tag === undefined || first === undefined) throw new BerError('The data ends inside a value');
  if ((tag & 0x1f) === 0x1f) throw new BerError('Long tags are not used in certificates and signatures');
  if (first < 0x80) return { tag, start: at + 2, length: first };
  if (first === 0x80) {
    if (!(tag & 0x20)) throw new BerError('A plain value of indefinite length');
    return { tag, start: at + 2, length: undefined };
  }
  const count = first & 0x7f;
  if (count > 6) throw new BerError('A length over the size of any file');
  let length = 0;
  for (let i = 0; i < count; i++) {
    const byte = bytes[at + 2 + i];
    if (byte === undefined) throw new BerError('The data ends inside a length');
    length = length * 256 + byte;
  }
  return { tag, start: at + 2 + count, length };
}

/** Returns the offset after the end-of-contents octets of a value of indefinite length. Its contents start at `at`. */
function skipIndefinite(bytes: Uint8Array, at: number): number {
  let open = 1;
  while (open > 0) {
    if (bytes[at] === 0 && bytes[at + 1] === 0) {
      open--;
      at += 2;
      continue;
    }
    const header = readHeader(bytes, at);
    if (header.length === undefined) {
      if (++open > MAX_DEPTH) throw new BerError('The data is nested too deeply');
      at = header.start;
    } else {
      at = header.start + header.length;
      if (at > bytes.length) throw new BerError('A value is longer than the data that holds it');
    }
  }
  return at;
}

/** Reads the value at offset `at`. More data may follow it. */
export function readBer(bytes: Uint8Array, at = 0): BerValue {
  const { tag, start, length } = readHeader(bytes, at);
  const end = length === undefined ? skipIndefinite(bytes, start) : start + length;
  if (end > bytes.length) throw new BerError('A value is longer than the data that holds it');
  const bodyEnd = length === undefined ? end - 2 : end;
  return { tag, raw: bytes.subarray(at, end), body: bytes.subarray(start, bodyEnd) };
}

/** Reads a value that must fill `bytes` to the end and have the given tag. */
export function readWhole(bytes: Uint8Array, tag: number): BerValue {
  const value = readBer(bytes);
  if (value.raw.length !== bytes.length) throw new BerError('There is more data behind the value');
  return expectTag(value, tag);
}

export function expectTag(value: BerValue | undefined, tag: number): BerValue {
  if (value?.tag !== tag) {
    throw new BerError(`Tag ${tag.toString(16)} expected, got ${value?.tag.toString(16) ?? 'the end'}`);
  }
  return value;
}

/**
 * Limits the memory that a hostile file can use: once read, a tiny element takes a hundred times its size in the file. The
 * entries of revocation lists, which can be many more, are read one by one instead.
 */
const MAX_CHILDREN = 1000;
/** A higher limit for `childrenOf`, for the certificates, CRLs and OCSP responses in a signature. */
export const LARGE_LIST_LIMIT = 5000;
const MAX_PIECES = 1_000_000;

export function childrenOf(value: BerValue, most = MAX_CHILDREN): BerValue[] {
  const children: BerValue[] = [];
  for (let at = 0; at < value.body.length;) {
    if (children.length === most) throw new BerError('A list longer than any real one');
    const child = readBer(value.body, at);
    children.push(child);
    at += child.raw.length;
  }
  return children;
}

/** Returns the first value inside another one. Throws if there is none. */
export function firstOf(value: BerValue): BerValue {
  const [first] = childrenOf(value);
  if (!first) throw new BerError('A value without its contents');
  return first;
}

/** Returns the bytes of an OCTET STRING, also if it is split into segments or has an implicit tag. */
export function octetsOf(value: BerValue, depth = 0): Uint8Array {
  if (!(value.tag & 0x20)) return value.body;
  if (depth > MAX_DEPTH) throw new BerError('The data is nested too deeply');
  return joinBytes(childrenOf(value, MAX_PIECES).map((part) => octetsOf(part, depth + 1)));
}

/** Like `octetsOf`, but throws unless the tag is that of an OCTET STRING. */
export function octetStringOf(value: BerValue | undefined): Uint8Array {
  const whole = value?.tag === (Tag.octetString | 0x20) ? value : expectTag(value, Tag.octetString);
  return octetsOf(whole);
}

/** Returns the bytes of a BIT STRING. Throws if it has unused bits, as flags such as KeyUsage do: see `namedBitsOf`. */
export function bitStringOf(value: BerValue): Uint8Array {
  if (value.body[0] !== 0) throw new BerError('A bit string of whole bytes expected');
  return value.body.subarray(1);
}

const MAX_OID_BYTES = 128;

export function oidOf(value: BerValue): string {
  expectTag(value, Tag.oid);
  if (value.body.length > MAX_OID_BYTES) throw new BerError('An object identifier longer than any real one');
  const parts: bigint[] = [];
  let part = 0n;
  for (const byte of value.body) {
    part = (part << 7n) | BigInt(byte & 0x7f);
    if (byte & 0x80) continue;
    if (parts.length > 0) parts.push(part);
    else if (part < 80n) parts.push(part / 40n, part % 40n);
    else parts.push(2n, part - 80n);
    part = 0n;
  }
  return parts.join('.');
}

/** Returns a signed INTEGER of any size. */
export function integerOf(value: BerValue): bigint {
  if (value.body.length === 0) throw new BerError('An empty number');
  const number = BigInt(`0x${toHex(value.body)}`);
  return value.body[0]! & 0x80 ? number - (1n << BigInt(value.body.length * 8)) : number;
}

/** Returns the numbers of the set bits in a BIT STRING of flags such as KeyUsage. Bit 0 is the highest of the first byte. */
export function namedBitsOf(value: BerValue): number[] {
  const bits: number[] = [];
  value.body.subarray(1, 9).forEach((byte, i) => {
    for (let bit = 0; bit < 8; bit++) if (byte & (0x80 >> bit)) bits.push(i * 8 + bit);
  });
  return bits;
}

const TIME = /^(\d{4})(\d\d)(\d\d)(\d\d)(\d\d)(\d\d)?(?:[.,](\d{1,9}))?(?:Z|([+-])(\d\d)(\d\d))?$/;

/** UTCTime or GeneralizedTime; RFC 5280, 4.1.2.5.1: two-digit years from 50 on belong to the 20th century. */
export function timeOf(value: BerValue): Date {
  let text = Buffer.from(value.body.subarray(0, 40)).toString('latin1');
  if (value.tag === Tag.utcTime) text = (text < '50' ? '20' : '19') + text;
  else expectTag(value, Tag.generalizedTime);
  const parts = TIME.exec(text);
  if (!parts) throw new BerError('A time that cannot be read');
  const [, year, month, day, hour, minute, second = '00', fraction = '', sign, offHours, offMinutes] = parts;
  const time = Date.parse(
    `${year}-${month}-${day}T${hour}:${minute}:${second}.${fraction.padEnd(3, '0').slice(0, 3)}Z`,
  );
  if (Number.isNaN(time)) throw new BerError('A time that does not exist');
  const offset = sign ? (Number(offHours) * 60 + Number(offMinutes)) * 60_000 : 0;
  return new Date(sign === '-' ? time + offset : time - offset);
}
