import { isUtf8 } from 'node:buffer';
import { BerError, Tag, childrenOf, expectTag, oidOf, readWhole, type BerValue } from '../asn1/ber';
import { der, derOid, derSequence, derSetOf, derUtf8 } from '../asn1/der';
import { equalBytes, toHex } from '../bytes';

/** Short names of the attributes of a Name, as in "CN=...". The first one is used for output, all are accepted as input. */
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

/** Returns the dotted OID for a short name or for an OID itself; undefined for an unknown name. */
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
  /** False if the value has no string type. `value` is then "#" and its DER in hexadecimal. */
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

/**
 * Some old certificates have Windows-1251 text in UTF-8 strings. Decoding it as UTF-8 would turn all letters into U+FFFD and make
 * different names equal.
 */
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
 * Security: the name in a certificate must not add lines to the shown text or reverse its direction. Control characters become a
 * space, direction marks are removed.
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

/** Longer names are cut off for display, or an endless one would hide the message around it. No organisation needs more. */
const MOST_LETTERS = 300;

/** The short name for display: the common name, else unit, organisation or e-mail address, else the first attribute. */
export function friendlyName(name: Uint8Array): string {
  const attributes = readName(name).filter(({ value }) => value.trim() !== '');
  const found = FRIENDLY_ORDER.map((oid) => attributes.find(({ type }) => type === oid)).find(Boolean);
  const text = oneLine((found ?? attributes[0])?.value ?? '');
  return text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS)}…` : text;
}

const keys = new WeakMap<Uint8Array, string>();

/**
 * Returns a key that is the same for equal names: letter case, string type and repeated spaces do not matter (RFC 5280, 7.1). It
 * is cached, because the search for issuers compares the same names again and again.
 */
export function nameKey(name: Uint8Array): string {
  let key = keys.get(name);
  if (key === undefined) keys.set(name, (key = makeKey(name)));
  return key;
}

/**
 * Names with this many combining marks in a row are rejected: `normalize` sorts the marks in quadratic time, and truncating them
 * could make two names equal.
 */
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

/** Returns DER of a Name. Throws if it is malformed, so that showing the certificate in a list cannot fail later. */
export function validatedName(value: BerValue | undefined): Uint8Array {
  const name = expectTag(value, Tag.sequence).raw;
  nameKey(name);
  return name;
}

export const sameName = (a: Uint8Array, b: Uint8Array): boolean =>
  equalBytes(a, b) || nameKey(a) === nameKey(b);

/** Attributes that are stored in a more restricted string type than UTF8String, if their value fits the pattern. */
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

/** Returns DER of a Name, with the attributes in the given order. */
export function encodeName(attributes: readonly NameAttribute[]): Uint8Array {
  return derSequence(
    ...attributes.map((attribute) => derSetOf([derSequence(derOid(attribute.type), encodeValue(attribute))])),
  );
}

/** Longer than any real name. Longer texts are rejected, because `parseNameText` takes quadratic time. */
const MAX_NAME_TEXT = 8192;

const KEY = /[\s,;]*([^=,;"]{1,60}?)\s*=\s*/y;
const QUOTED = /"((?:[^"]|"")*)"[\s,;]*/y;

function matchAt(pattern: RegExp, text: string, at: number): RegExpExecArray | null {
  pattern.lastIndex = at;
  return pattern.exec(text);
}

/** Returns the type of the attribute that begins at `at` and the offset of its value; undefined if none begins there. */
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

/** RFC 4514, 2.4: a backslash escapes a special character, or comes before each byte of UTF-8 in hexadecimal. */
const unescape = (value: string): string =>
  value.replace(
    /(?:\\[\da-f]{2})+|\\([ "#+,;<=>\\])/gi,
    (escaped, character?: string) =>
      character ?? Buffer.from(escaped.replaceAll('\\', ''), 'hex').toString('utf8'),
  );

/**
 * Parses a name such as `CN="Иванов ""Сокол""",C=RU`, separated by commas or semicolons (also leading ones), or with one
 * attribute per line. A separator inside an unquoted value is part of it unless another attribute follows.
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
