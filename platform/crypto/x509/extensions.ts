/*
 * Converts certificate extensions in both directions. `readExtensions` splits the list into a map
 * by OID and leaves each value as DER, which the `read…` functions decode one by one when a caller
 * asks for it. In the other direction `extensionFromText` picks an encoder by OID from `ENCODERS`
 * and turns a typed text into a `TypedExtension`, which `encodeExtension` wraps for a certificate.
 * Malformed DER and wrong text are kept apart: the text encoders here throw `TypeError`, while a
 * repeated extension raises `BerError`.
 */
import {
  BerError,
  Tag,
  childrenOf,
  contextTag,
  constructedContextTag,
  expectTag,
  firstOf,
  integerOf,
  namedBitsOf,
  octetStringOf,
  oidOf,
  readWhole,
  type BerValue,
} from '../asn1/ber';
import {
  der,
  derBoolean,
  derInteger,
  derNamedBits,
  derOctets,
  derOid,
  derSequence,
  derUtf8,
  timeText,
} from '../asn1/der';
import {
  encodeGeneralName,
  parseGeneralNames,
  readGeneralName,
  readGeneralNames,
  type GeneralName,
} from './generalNames';

export interface Extension {
  readonly critical: boolean;
  /** DER of the value inside the extension's OCTET STRING. */
  readonly value: Uint8Array;
}

/**
 * Callers look extensions up by these keys. Only the OIDs that also occur in `ENCODERS` can be
 * made from text.
 */
export const ExtensionOid = {
  subjectKeyIdentifier: '2.5.29.14',
  keyUsage: '2.5.29.15',
  privateKeyUsagePeriod: '2.5.29.16',
  subjectAltName: '2.5.29.17',
  basicConstraints: '2.5.29.19',
  crlNumber: '2.5.29.20',
  crlReason: '2.5.29.21',
  invalidityDate: '2.5.29.24',
  deltaCrlIndicator: '2.5.29.27',
  issuingDistributionPoint: '2.5.29.28',
  certificateIssuer: '2.5.29.29',
  nameConstraints: '2.5.29.30',
  crlDistributionPoints: '2.5.29.31',
  certificatePolicies: '2.5.29.32',
  authorityKeyIdentifier: '2.5.29.35',
  extendedKeyUsage: '2.5.29.37',
  authorityInfoAccess: '1.3.6.1.5.5.7.1.1',
  subjectSignTool: '1.2.643.100.111',
  issuerSignTool: '1.2.643.100.112',
  identificationKind: '1.2.643.100.114',
} as const;

/** In the order of their bits, RFC 5280, 4.2.1.3. */
const KEY_USAGES = [
  'digitalSignature',
  'nonRepudiation',
  'keyEncipherment',
  'dataEncipherment',
  'keyAgreement',
  'keyCertSign',
  'cRLSign',
  'encipherOnly',
  'decipherOnly',
] as const;
export type KeyUsage = (typeof KEY_USAGES)[number];

/**
 * `pathLength` is left out if the extension sets no limit. 0 is a real limit, so compare with
 * undefined instead of testing for truth.
 */
export interface BasicConstraints {
  readonly ca: boolean;
  readonly pathLength?: number;
}

export interface NameConstraints {
  readonly permitted: readonly GeneralName[];
  readonly excluded: readonly GeneralName[];
}

/** Returns the extensions by OID. Throws if one occurs twice, because the second could contradict the first (RFC 5280, 4.2). */
export function readExtensions(value: BerValue | undefined): Map<string, Extension> {
  const extensions = new Map<string, Extension>();
  // A certificate without extensions gives an empty map, so lookups need no special case.
  if (!value) return extensions;
  for (const item of childrenOf(expectTag(value, Tag.sequence))) {
    const [type, ...rest] = childrenOf(expectTag(item, Tag.sequence));
    const oid = oidOf(expectTag(type, Tag.oid));
    // The flag is optional and false by default. Any non-zero byte counts as true, as BER allows,
    // not just the 0xff of DER.
    const critical = rest[0]?.tag === Tag.boolean && rest[0].body[0] !== 0;
    if (extensions.has(oid)) throw new BerError(`The extension ${oid} stands twice`);
    // The value is the last element whether or not the flag stands before it.
    extensions.set(oid, { critical, value: octetStringOf(rest.at(-1)) });
  }
  return extensions;
}

const sequenceOf = (value: Uint8Array): BerValue[] => childrenOf(readWhole(value, Tag.sequence));

/**
 * Bits 0 and 5 give `digitalSignature` and `keyCertSign`. Bits beyond the nine known names are
 * dropped without an error.
 */
export const readKeyUsage = (value: Uint8Array): KeyUsage[] =>
  namedBitsOf(readWhole(value, Tag.bitString)).flatMap((bit) => KEY_USAGES[bit] ?? []);

export const readExtendedKeyUsage = (value: Uint8Array): string[] => sequenceOf(value).map(oidOf);

export function readBasicConstraints(value: Uint8Array): BasicConstraints {
  const fields = sequenceOf(value);
  // An absent flag means false, so an empty SEQUENCE gives `{ ca: false }`. For the same reason
  // the length is searched by tag: it may be the first field.
  const ca = fields[0]?.tag === Tag.boolean && fields[0].body[0] !== 0;
  const length = fields.find(({ tag }) => tag === Tag.integer);
  return length ? { ca, pathLength: Number(integerOf(length)) } : { ca };
}

export function readNameConstraints(value: Uint8Array): NameConstraints {
  const fields = sequenceOf(value);
  // Each subtree is a SEQUENCE that begins with the name; its optional minimum and maximum are not
  // read. A missing list gives an empty array.
  const names = (tag: number): GeneralName[] => {
    const list = fields.find((field) => field.tag === tag);
    return list ? childrenOf(list).map((subtree) => readGeneralName(firstOf(subtree))) : [];
  };
  return { permitted: names(constructedContextTag(0)), excluded: names(constructedContextTag(1)) };
}

/** Returns the URLs of one kind: `method` is the OID for the CA's OCSP services or for the issuer's certificate. */
export function readInformationAccess(value: Uint8Array, method: string): string[] {
  // Entries of another access method, and locations that are not URLs, are skipped, not refused.
  return sequenceOf(value).flatMap((description) => {
    const [type, location] = childrenOf(description);
    if (!type || !location || oidOf(type) !== method) return [];
    const name = readGeneralName(location);
    return name.kind === 'uri' ? [name.text] : [];
  });
}

/** Returns the URLs in the full names of CRL distribution points. */
export function readPointUrls(value: Uint8Array): string[] {
  return sequenceOf(value).flatMap((point) => {
    // Two nested [0] tags: the outer one is the name field of the point, the inner one selects the
    // full name. A point with only a relative name or a CRL issuer contributes nothing.
    const name = childrenOf(point).find(({ tag }) => tag === constructedContextTag(0));
    const full = name && childrenOf(name).find(({ tag }) => tag === constructedContextTag(0));
    return full ? readGeneralNames(full).flatMap((item) => (item.kind === 'uri' ? [item.text] : [])) : [];
  });
}

/**
 * The tag is implicit, so the body is the identifier itself. Undefined if the issuer is identified
 * only by name and serial number.
 */
export const readAuthorityKeyId = (value: Uint8Array): Uint8Array | undefined =>
  sequenceOf(value).find(({ tag }) => tag === contextTag(0))?.body;

export interface TypedExtension extends Extension {
  readonly oid: string;
}

export function encodeExtension({ oid, critical, value }: TypedExtension): Uint8Array {
  // The flag is written only when true, since DER forbids encoding a default value.
  return derSequence(derOid(oid), ...(critical ? [derBoolean(true)] : []), derOctets(value));
}

/**
 * Blank entries vanish: "a, ,b" gives "a" and "b".
 */
const splitList = (text: string): string[] =>
  text
    .split(',')
    .map((item) => item.trim())
    .filter((item) => item !== '');

function expectOid(text: string, extension: string): Uint8Array {
  // Requires at least two numbers and bounds both their count and their length, so that `derOid`
  // gets no arbitrary text.
  if (!/^[012](\.\d{1,30}){1,30}$/.test(text)) {
    throw new TypeError(`${extension}: an object identifier expected, got "${text}"`);
  }
  return derOid(text);
}

function encodeKeyUsage(names: readonly string[]): Uint8Array {
  const bits = names.map((name) => {
    // The index in `KEY_USAGES` is the bit number, so the order of that list must not change.
    // Names are case-sensitive.
    const bit = KEY_USAGES.indexOf(name as KeyUsage);
    if (bit < 0) throw new TypeError(`keyUsage: "${name}" is no key usage`);
    return bit;
  });
  return derNamedBits(bits);
}

/** Encodes a period of `text` seconds from `now` on. Leaves out the start if it would not be before the end. */
function encodeUsagePeriod(text: string, now: Date): Uint8Array {
  const seconds = Number(text);
  const end = new Date(now.getTime() + seconds * 1000);
  // `Number('')` is 0, hence the separate test for blank text. Words and excessive numbers make
  // the date invalid, and a year above 9999 does not fit the four digits of the time format.
  if (text.trim() === '' || Number.isNaN(end.getTime()) || end.getUTCFullYear() > 9999) {
    throw new TypeError(`privateKeyUsagePeriod: a number of seconds expected, got "${text}"`);
  }
  // The tags are implicit, so they hold only the characters of the time, without a tag of its own.
  const start = seconds > 0 ? [der(contextTag(0), Buffer.from(timeText(now)))] : [];
  return derSequence(...start, der(contextTag(1), Buffer.from(timeText(end))));
}

function encodeIdentificationKind(text: string): Uint8Array {
  if (!/^[0-3]$/.test(text)) throw new TypeError(`identificationKind: 0 to 3 expected, got "${text}"`);
  return derInteger(Number(text));
}

/** Separates the lines in the value text: a backslash and an "n", not a line end. */
const LINE_JOINT = '\\n';

function encodeIssuerTool(text: string): Uint8Array {
  const lines = text.split(LINE_JOINT);
  // Empty lines count too, so a text with three joints always passes.
  if (lines.length !== 4) throw new TypeError(`issuerSignTool: 4 lines expected, got ${lines.length}`);
  return derSequence(...lines.map(derUtf8));
}

/** By OID: functions that encode the value text of an extension in a certificate request as DER. */
const ENCODERS: Readonly<Record<string, (text: string, now: Date) => Uint8Array>> = {
  [ExtensionOid.keyUsage]: (text) => encodeKeyUsage(splitList(text)),
  [ExtensionOid.extendedKeyUsage]: (text) =>
    derSequence(...splitList(text).map((oid) => expectOid(oid, 'extendedKeyUsage'))),
  // Each policy is a SEQUENCE of its own that may also hold qualifiers, unlike the bare OIDs of
  // `extendedKeyUsage`.
  [ExtensionOid.certificatePolicies]: (text) =>
    derSequence(...splitList(text).map((oid) => derSequence(expectOid(oid, 'certificatePolicies')))),
  [ExtensionOid.subjectAltName]: (text) => derSequence(...parseGeneralNames(text).map(encodeGeneralName)),
  [ExtensionOid.identificationKind]: encodeIdentificationKind,
  [ExtensionOid.subjectSignTool]: derUtf8,
  [ExtensionOid.issuerSignTool]: encodeIssuerTool,
  [ExtensionOid.privateKeyUsagePeriod]: encodeUsagePeriod,
};

/**
 * Makes an extension from its value text, which may begin with "critical,". Throws `TypeError` if the extension has no text form
 * or if the text is wrong.
 */
export function extensionFromText(oid: string, text: string, now: Date = new Date()): TypedExtension {
  const encode = ENCODERS[oid];
  if (!encode) throw new TypeError(`The extension ${oid} cannot be made from a text`);
  // For "critical, 2" the match is the first 10 characters, and the encoder gets "2". The word
  // must be in lower case.
  const critical = /^\s*critical\s*,\s*/.exec(text)?.[0];
  return {
    oid,
    critical: critical !== undefined,
    value: encode(text.slice(critical?.length ?? 0), now),
  };
}
