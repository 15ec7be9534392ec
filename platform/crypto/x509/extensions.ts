import {
  Tag,
  childrenOf,
  context,
  contextSet,
  expectTag,
  integerOf,
  namedBitsOf,
  octetsOf,
  oidOf,
  readWhole,
  BerError,
  type BerValue,
} from '../asn1/ber';
import { readGeneralName, readGeneralNames, type GeneralName } from './generalNames';

export interface Extension {
  readonly critical: boolean;
  /** DER of the extension's own value, taken out of its OCTET STRING. */
  readonly value: Uint8Array;
}

/** Object identifiers of the extensions that are read or written here. */
export const ExtensionOid = {
  subjectKeyIdentifier: '2.5.29.14',
  keyUsage: '2.5.29.15',
  privateKeyUsagePeriod: '2.5.29.16',
  subjectAltName: '2.5.29.17',
  basicConstraints: '2.5.29.19',
  crlNumber: '2.5.29.20',
  crlReason: '2.5.29.21',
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
export const KEY_USAGES = [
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

export interface BasicConstraints {
  readonly ca: boolean;
  readonly pathLength?: number;
}

export interface NameConstraints {
  readonly permitted: readonly GeneralName[];
  readonly excluded: readonly GeneralName[];
}

/** RFC 5280, 4.2: an extension stands at most once; a second one could contradict the first. */
export function readExtensions(value: BerValue | undefined): Map<string, Extension> {
  const extensions = new Map<string, Extension>();
  if (!value) return extensions;
  for (const item of childrenOf(expectTag(value, Tag.sequence))) {
    const [type, ...rest] = childrenOf(expectTag(item, Tag.sequence));
    const oid = oidOf(expectTag(type, Tag.oid));
    const critical = rest[0]?.tag === Tag.boolean && rest[0].body[0] !== 0;
    if (extensions.has(oid)) throw new BerError(`The extension ${oid} stands twice`);
    extensions.set(oid, { critical, value: octetsOf(expectTag(rest.at(-1), Tag.octetString)) });
  }
  return extensions;
}

const sequenceOf = (value: Uint8Array): BerValue[] => childrenOf(readWhole(value, Tag.sequence));

export const readKeyUsage = (value: Uint8Array): KeyUsage[] =>
  namedBitsOf(readWhole(value, Tag.bitString)).flatMap((bit) => KEY_USAGES[bit] ?? []);

export const readExtendedKeyUsage = (value: Uint8Array): string[] => sequenceOf(value).map(oidOf);

export function readBasicConstraints(value: Uint8Array): BasicConstraints {
  const fields = sequenceOf(value);
  const ca = fields[0]?.tag === Tag.boolean && fields[0].body[0] !== 0;
  const length = fields.find(({ tag }) => tag === Tag.integer);
  return length ? { ca, pathLength: Number(integerOf(length)) } : { ca };
}

export function readNameConstraints(value: Uint8Array): NameConstraints {
  const fields = sequenceOf(value);
  const names = (tag: number): GeneralName[] => {
    const list = fields.find((field) => field.tag === tag);
    return list ? childrenOf(list).map((subtree) => readGeneralName(childrenOf(subtree)[0]!)) : [];
  };
  return { permitted: names(contextSet(0)), excluded: names(contextSet(1)) };
}

/** Addresses of the authority's services by access method: OCSP, certificates of the issuer. */
export function readInformationAccess(value: Uint8Array, method: string): string[] {
  return sequenceOf(value).flatMap((description) => {
    const [type, location] = childrenOf(description);
    if (!type || !location || oidOf(type) !== method) return [];
    const name = readGeneralName(location);
    return name.kind === 'uri' ? [name.text] : [];
  });
}

/** The addresses in the full names of distribution points. */
export function readPointUrls(value: Uint8Array): string[] {
  return sequenceOf(value).flatMap((point) => {
    const name = childrenOf(point).find(({ tag }) => tag === contextSet(0));
    const full = name && childrenOf(name).find(({ tag }) => tag === contextSet(0));
    return full ? readGeneralNames(full).flatMap((item) => (item.kind === 'uri' ? [item.text] : [])) : [];
  });
}

export const readAuthorityKeyId = (value: Uint8Array): Uint8Array | undefined =>
  sequenceOf(value).find(({ tag }) => tag === context(0))?.body;
