import { isUtf8 } from 'node:buffer';
import { BerError, Tag, childrenOf, expectTag, oidOf, readWhole, type BerValue } from '../asn1/ber';
import { der, derOid, derSequence, derSetOf, derUtf8 } from '../asn1/der';
import { equalBytes, toHex } from '../bytes';

/**
 * Short names of the attributes of a Name, as they stand before the equals sign in its text form. The first one of
 * an attribute is written, the others are understood as well.
 */
const ATTRIBUTE_NAMES: readonly (readonly [oid: string, ...names: string[]])[] = [
  ['2.5.4.3', 'CN'],
  ['2.5.4.4', 'SN'],
  ['2.5.4.42', 'G', 'GN', 'givenName'],
  ['2.5.4.43', 'I', 'initials'],
  ['2.5.4.12', 'T', 'title'],
  ['2.5.4.10', 'O'],
  ['2.5.4.11', 'OU'],
  ['2.5.4.6', 'C'],
  ['2.5.4.8', 'S', 'ST'],
  ['2.5.4.7', 'L'],
  ['2.5.4.9', 'STREET', 'street'],
  ['1.2.840.113549.1.9.1', 'E', 'emailAddress'],
  ['1.2.643.3.131.1.1', 'INN', 'ИНН'],
  ['1.2.643.100.4', 'ИНН ЮЛ', 'INNLE'],
  ['1.2.643.100.1', 'OGRN', 'ОГРН'],
  ['1.2.643.100.5', 'OGRNIP', 'ОГРНИП'],
  ['1.2.643.100.3', 'SNILS', 'СНИЛС'],
  ['0.9.2342.19200300.100.1.1', 'UID'],
  ['0.9.2342.19200300.100.1.25', 'DC'],
  ['2.5.4.5', 'SERIALNUMBER', 'serialNumber'],
  ['2.5.4.13', 'Description', 'description'],
  ['2.5.4.15', 'businessCategory'],
  ['2.5.4.16', 'PostalAddress', 'postalAddress'],
  ['2.5.4.17', 'PostalCode', 'postalCode'],
  ['2.5.4.18', 'POBox', 'postOfficeBox'],
  ['2.5.4.20', 'Phone', 'telephoneNumber'],
  ['2.5.4.41', 'name'],
  ['2.5.4.44', 'generationQualifier'],
  ['2.5.4.46', 'dnQualifier'],
  ['2.5.4.65', 'pseudonym'],
  ['2.5.4.97', 'organizationIdentifier'],
  ['1.2.840.113549.1.9.2', 'unstructuredName', 'UN'],
  ['1.2.840.113549.1.9.8', 'unstructuredAddress'],
];

const shortNames = new Map(ATTRIBUTE_NAMES.map(([oid, name]) => [oid, name]));
const oids = new Map(
  ATTRIBUTE_NAMES.flatMap(([oid, ...names]) => names.map((name) => [name.toUpperCase(), oid])),
);

const OID = /^[012](\.\d{1,30}){1,30}$/;

/** The attribute's dotted OID by a short name or by itself; undefined for an unknown name. */
export function attributeOid(name: string): string | undefined {
  const oid = name.replace(/^OID\./i, '');
  return OID.test(oid) ? oid : oids.get(name.toUpperCase());
}

export interface NameAttribute {
  /** Dotted OID. */
  readonly type: string;
  readonly value: string;
}

interface StoredAttribute extends NameAttribute {
  /** False for a value that is no text; `value` then holds its hexadecimal encoding. */
  readonly isText: boolean;
}

function decodeUniversal(bytes: Buffer): string {
  let text = '';
  for (let at = 0; at + 4 <= bytes.length; at += 4) {
    const point = bytes.readUInt32BE(at);
    text += point < 0x110000 ? String.fromCodePoint(point) : '\ufffd';
  }
  return text;
}

/** What stands in place of UTF-8 in some old certificates; replacement characters would make different names equal. */
const windows1251 = new TextDecoder('windows-1251');

function decodeString(value: BerValue): string | undefined {
  const bytes = Buffer.from(value.body.buffer, value.body.byteOffset, value.body.length);
  switch (value.tag) {
    case Tag.utf8String:
      return isUtf8(bytes) ? bytes.toString('utf8') : windows1251.decode(bytes);
    case Tag.printableString:
    case Tag.ia5String:
    case Tag.numericString:
    case Tag.teletexString:
      return bytes.toString('latin1');
    case Tag.bmpString:
      return Buffer.from(bytes.subarray(0, bytes.length & ~1))
        .swap16()
        .toString('utf16le');
    case Tag.universalString:
      return decodeUniversal(bytes);
    default:
      return undefined;
  }
}

function readRdns(name: Uint8Array): StoredAttribute[][] {
  return childrenOf(readWhole(name, Tag.sequence)).map((rdn) =>
    childrenOf(expectTag(rdn, Tag.set)).map((attribute) => {
      const [type, value] = childrenOf(expectTag(attribute, Tag.sequence));
      if (!type || !value) throw new BerError('A name with an attribute that has no value');
      const text = decodeString(value);
      return { type: oidOf(type), value: text ?? `#${toHex(value.raw)}`, isText: text !== undefined };
    }),
  );
}

/** The attributes of a DER Name in the order in which they are stored. */
export const readName = (name: Uint8Array): readonly NameAttribute[] =>
  readRdns(name).flatMap((rdn) => rdn.map(({ type, value }) => ({ type, value })));

/**
 * A certificate must not draw lines of its own into the text, nor turn its direction: line ends and control
 * characters become a blank, direction marks vanish.
 */
const oneLine = (value: string): string =>
  value.replace(/[\p{Cc}\u2028\u2029]+/gu, ' ').replace(/[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '');

/** One line per attribute, "CN=...", joined by CR LF, in stored order. */
export function nameText(name: Uint8Array): string {
  return readName(name)
    .map(({ type, value }) => `${shortNames.get(type) ?? type}=${oneLine(value)}`)
    .join('\r\n');
}

/** The first value of an attribute. */
export function attributeOf(name: Uint8Array, oid: string): string | undefined {
  const found = readName(name).find(({ type }) => type === oid);
  return found && oneLine(found.value);
}

const FRIENDLY_ORDER = ['2.5.4.3', '2.5.4.11', '2.5.4.10', '1.2.840.113549.1.9.1'];

/** The full names of authorities and institutes have fewer letters; longer ones would hide the sentence around them. */
const MOST_LETTERS = 300;

/** The short name for display: the common name, else unit, organisation, e-mail address, else whatever there is. */
export function friendlyName(name: Uint8Array): string {
  const attributes = readName(name).filter(({ value }) => value.trim() !== '');
  const found = FRIENDLY_ORDER.map((oid) => attributes.find(({ type }) => type === oid)).find(Boolean);
  const text = oneLine((found ?? attributes[0])?.value ?? '');
  return text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS)}…` : text;
}

const keys = new WeakMap<Uint8Array, string>();

/**
 * RFC 5280, 7.1: letter case, the string type and the number of blanks do not tell names apart. Names that are equal
 * have the same key, which is remembered: the search for issuers compares each name with all others again and again.
 */
export function nameKey(name: Uint8Array): string {
  let key = keys.get(name);
  if (key === undefined) keys.set(name, (key = makeKey(name)));
  return key;
}

/** Sorting them would cost the square of their number; leaving some out could make two names equal. */
const TOO_MANY_MARKS = /\p{M}{31}/u;

function makeKey(name: Uint8Array): string {
  const plain = (text: string): string => {
    if (TOO_MANY_MARKS.test(text)) throw new Error('Имя в сертификате повреждено');
    return text.normalize('NFKC').toLowerCase().trim().replace(/\s+/g, ' ');
  };
  return readRdns(name)
    .map((rdn) =>
      rdn
        .map(({ type, value, isText }) => JSON.stringify([type, isText ? plain(value) : value]))
        .sort()
        .join('+'),
    )
    .join(',');
}

/** DER of a Name inside a structure, which is not read when the name is malformed: lists of certificates show it. */
export function readableName(value: BerValue | undefined): Uint8Array {
  const name = expectTag(value, Tag.sequence).raw;
  nameKey(name);
  return name;
}

export const sameName = (a: Uint8Array, b: Uint8Array): boolean =>
  equalBytes(a, b) || nameKey(a) === nameKey(b);

/** Attributes whose values stand in a narrower string type than UTF-8, with what fits into it. */
const NARROW: Readonly<Record<string, readonly [tag: number, fits: RegExp]>> = {
  '2.5.4.6': [Tag.printableString, /^[A-Za-z0-9 '()+,\-./:=?]*$/],
  '2.5.4.5': [Tag.printableString, /^[A-Za-z0-9 '()+,\-./:=?]*$/],
  '1.2.840.113549.1.9.1': [Tag.ia5String, /^[\x20-\x7e]*$/],
  '0.9.2342.19200300.100.1.25': [Tag.ia5String, /^[\x20-\x7e]*$/],
  '1.2.643.3.131.1.1': [Tag.numericString, /^\d*$/],
  '1.2.643.100.1': [Tag.numericString, /^\d*$/],
  '1.2.643.100.3': [Tag.numericString, /^\d*$/],
  '1.2.643.100.4': [Tag.numericString, /^\d*$/],
  '1.2.643.100.5': [Tag.numericString, /^\d*$/],
};

function encodeValue({ type, value }: NameAttribute): Uint8Array {
  const narrow = NARROW[type];
  return narrow?.[1].test(value) ? der(narrow[0], Buffer.from(value, 'latin1')) : derUtf8(value);
}

/** DER of a Name, one attribute per step, in the order given. */
export function encodeName(attributes: readonly NameAttribute[]): Uint8Array {
  return derSequence(
    ...attributes.map((attribute) => derSetOf([derSequence(derOid(attribute.type), encodeValue(attribute))])),
  );
}

/** Longer than any real name; the search below takes time with the square of the length. */
const MAX_NAME_TEXT = 8192;

const KEY = /[\s,;]*([^=,;"]{1,60}?)\s*=\s*/y;
const QUOTED = /"((?:[^"]|"")*)"[\s,;]*/y;

function matchAt(pattern: RegExp, text: string, at: number): RegExpExecArray | null {
  pattern.lastIndex = at;
  return pattern.exec(text);
}

/** The attribute that begins at `at`, with the offset of its value; undefined when none begins there. */
function keyAt(text: string, at: number): { type: string; next: number } | undefined {
  const match = matchAt(KEY, text, at);
  const type = match && attributeOid(match[1]!.trim());
  return type ? { type, next: at + match[0].length } : undefined;
}

const unknownAttribute = (text: string): TypeError =>
  new TypeError(`A name with an unknown attribute: "${text.slice(0, 40)}"`);

function parseLine(line: string): NameAttribute {
  const at = line.indexOf('=');
  const type = attributeOid(line.slice(0, Math.max(at, 0)).trim());
  if (!type) throw unknownAttribute(line);
  return { type, value: line.slice(at + 1) };
}

/** RFC 4514, 2.4: a backslash stands before a special character or before two hexadecimal digits of a byte of UTF-8. */
const unescape = (value: string): string =>
  value.replace(
    /(?:\\[\da-f]{2})+|\\([ "#+,;<=>\\])/gi,
    (escaped, character?: string) =>
      character ?? Buffer.from(escaped.replaceAll('\\', ''), 'hex').toString('utf8'),
  );

/**
 * Reads a name written as text: `CN="Иванов ""Сокол""",C=RU` with commas or semicolons, which may also stand in
 * front, or one line per attribute. A separator inside an unquoted value belongs to it unless an attribute follows.
 */
export function parseNameText(text: string): NameAttribute[] {
  if (text.length > MAX_NAME_TEXT) throw new TypeError('A name longer than any real one');
  const trimmed = text.trim();
  if (/[\r\n]/.test(trimmed)) return trimmed.split(/[\r\n]+/).map(parseLine);
  const attributes: NameAttribute[] = [];
  for (let at = 0; at < trimmed.length;) {
    const key = keyAt(trimmed, at);
    if (!key) throw unknownAttribute(trimmed.slice(at));
    const quoted = matchAt(QUOTED, trimmed, key.next);
    if (quoted) {
      attributes.push({ type: key.type, value: quoted[1]!.replaceAll('""', '"') });
      at = key.next + quoted[0].length;
    } else {
      at = key.next;
      while (at < trimmed.length && !(/[,;]/.test(trimmed[at]!) && keyAt(trimmed, at))) {
        at += trimmed[at] === '\\' ? 2 : 1;
      }
      attributes.push({ type: key.type, value: unescape(trimmed.slice(key.next, at).trim()) });
    }
  }
  return attributes;
}
