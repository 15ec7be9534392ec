import { setImmediate } from 'node:timers/promises';
import { hashBytes, type HashName } from '../algorithms/hash';
import {
  LARGE_LIST_LIMIT,
  Tag,
  childrenOf,
  constructedContextTag,
  expectTag,
  firstOf,
  readBer,
  readWhole,
  type BerValue,
} from '../asn1/ber';
import { der, derOctets, derOid, derSequence, derSetOf } from '../asn1/der';
import { toHex } from '../bytes';
import { parseCertificate, type CertificateData } from '../x509/certificate';
import type { SignedData } from './signedData';
import { AttributeOid, attributesOf, valuesOf, type SignerInfo } from './signerInfo';
import { digestAlgorithmOf } from './signingCertificate';

/** Certificates and revocation data from a signer's unsigned attributes, as DER. */
export interface Evidence {
  readonly certificates: readonly Uint8Array[];
  /** BasicOCSPResponse, without the OCSPResponse around it. */
  readonly ocspResponses: readonly Uint8Array[];
  readonly revocationLists: readonly Uint8Array[];
}

/** How many attributes of one type are read. RFC 5126 allows one, but some programs add more. */
const MAX_OF_A_KIND = 10;

/** Returns [] for malformed data: these attributes are unsigned, so damage in them must not invalidate the signature. */
function entriesIn(list: () => BerValue | undefined): BerValue[] {
  try {
    return childrenOf(expectTag(list(), Tag.sequence));
  } catch {
    return [];
  }
}

/** Reads the attributes of RFC 5126, 6.3.3 and 6.3.4. The lists are empty if the signer has no such attributes. */
export function evidenceOf({ unsignedAttributes }: Pick<SignerInfo, 'unsignedAttributes'>): Evidence {
  const entriesOf = (oid: string) =>
    attributesOf(unsignedAttributes, oid)
      .slice(0, MAX_OF_A_KIND)
      .flatMap((one) => entriesIn(() => valuesOf(one)[0]));
  const revocation = entriesOf(AttributeOid.revocationValues);
  const listed = (tag: number): Uint8Array[] =>
    revocation
      .filter((field) => field.tag === tag)
      .flatMap((field) => entriesIn(() => childrenOf(field)[0]))
      .map(({ raw }) => raw);
  return {
    certificates: entriesOf(AttributeOid.certificateValues).map(({ raw }) => raw),
    ocspResponses: listed(constructedContextTag(1)),
    revocationLists: listed(constructedContextTag(0)),
  };
}

/** RFC 5940, 2: newer programs store OCSP responses in the field for CRLs, under the tag [1]. */
export const enclosedOcspResponses = ({
  revocationField,
}: Pick<SignedData, 'revocationField'>): Uint8Array[] =>
  revocationField.length === 0
    ? []
    : childrenOf(readBer(revocationField), LARGE_LIST_LIMIT)
        .filter(({ tag }) => tag === constructedContextTag(1))
        .flatMap((field) => childrenOf(field)[1]?.raw ?? []);

/** Returns the certificates enclosed in the file and in the signer's unsigned attributes. Malformed ones are left out. */
export const carriedCertificates = (
  signedData: Pick<SignedData, 'certificates'>,
  signer: SignerInfo,
): CertificateData[] =>
  [signedData, signer].flatMap((owner) => {
    const certificates = known.get(owner) ?? encodedIn(owner).flatMap(readable);
    known.set(owner, certificates);
    return certificates;
  });

/** Cache of `carriedCertificates`, which is called many times for the same signature. */
const known = new WeakMap<object, readonly CertificateData[]>();

type Owner = Pick<SignedData, 'certificates'> | SignerInfo;

function encodedIn(owner: Owner): readonly Uint8Array[] {
  if ('certificates' in owner) return owner.certificates;
  const hasSome = attributesOf(owner.unsignedAttributes, AttributeOid.certificateValues).length > 0;
  return hasSome ? evidenceOf(owner).certificates : [];
}

/**
 * Fills the cache of `carriedCertificates` in batches, so that a file with thousands of certificates does not block the event
 * loop.
 */
export async function readCertificates(signedData: SignedData): Promise<SignedData> {
  for (const owner of [signedData, ...signedData.signers]) {
    const certificates: CertificateData[] = [];
    for (const [i, bytes] of encodedIn(owner).entries()) {
      if (i % 100 === 99) await setImmediate();
      certificates.push(...readable(bytes));
    }
    if (certificates.length > 0) known.set(owner, certificates);
  }
  return signedData;
}

function readable(bytes: Uint8Array): CertificateData[] {
  try {
    return [recall(bytes)];
  } catch {
    return [];
  }
}

/** Maximum size of `recent`, enough for the signers of a large batch and their CAs. */
const MAX_KNOWN = 500;
const recent = new Map<string, CertificateData>();

/**
 * Parses a certificate, or returns the object from an earlier call. The files of one batch enclose the same certificates, and
 * the object caches what was computed from them, such as names and keys.
 */
function recall(bytes: Uint8Array): CertificateData {
  const key = Buffer.from(bytes).toString('latin1');
  const found = recent.get(key);
  if (found) return found;
  const certificate = parseCertificate(Uint8Array.from(bytes));
  if (recent.size === MAX_KNOWN) recent.delete(recent.keys().next().value!);
  recent.set(key, certificate);
  return certificate;
}

export const encodeAttribute = (oid: string, ...values: readonly Uint8Array[]): Uint8Array =>
  derSequence(derOid(oid), derSetOf(values));

export const certificateValues = (certificates: readonly Uint8Array[]): Uint8Array =>
  encodeAttribute(AttributeOid.certificateValues, derSequence(...certificates));

/** Proof that a certificate was not revoked: a CRL or a BasicOCSPResponse. */
export interface Proof {
  readonly kind: 'list' | 'answer';
  readonly der: Uint8Array;
}

export interface GatheredEvidence {
  /** Begins with the signer's certificate and ends with a root. */
  readonly chain: readonly CertificateData[];
  /** One for each certificate below the root, in the same order. */
  readonly proofs: readonly Proof[];
  /** Certificates of OCSP services, and the chains of time-stamp services. `more` holds the proofs for these chains. */
  readonly helpers: readonly CertificateData[];
  readonly more: readonly Proof[];
}

/** Returns the attributes of RFC 5126, 6.2 and 6.3: references to the evidence, and the evidence itself. */
export function evidenceAttributes(
  { chain, proofs, helpers, more }: GatheredEvidence,
  hash: HashName,
): Uint8Array[] {
  const hashed = (bytes: Uint8Array): Uint8Array =>
    derSequence(digestAlgorithmOf(hash), derOctets(hashBytes(hash, bytes)));
  const certificateRefs = chain.slice(1).map((certificate) => {
    const issuerSerial = derSequence(
      derSequence(der(constructedContextTag(4), certificate.issuer)),
      der(Tag.integer, certificate.serialBytes),
    );
    return derSequence(hashed(certificate.der), issuerSerial);
  });
  const revocationRefs = proofs.map(({ kind, der: bytes }) => {
    if (kind === 'list')
      return derSequence(der(constructedContextTag(0), derSequence(derSequence(derSequence(hashed(bytes))))));
    const id = derSequence(...responderAndTime(bytes));
    return derSequence(
      der(constructedContextTag(1), derSequence(derSequence(derSequence(id, hashed(bytes))))),
    );
  });
  const values = (kind: Proof['kind'], n: number): Uint8Array[] => {
    const found = once([...proofs, ...more].filter((proof) => proof.kind === kind));
    return found.length > 0 ? [der(constructedContextTag(n), derSequence(...found))] : [];
  };
  return [
    encodeAttribute(AttributeOid.certificateRefs, derSequence(...certificateRefs)),
    encodeAttribute(AttributeOid.revocationRefs, derSequence(...revocationRefs)),
    certificateValues(once([...chain, ...helpers])),
    encodeAttribute(AttributeOid.revocationValues, derSequence(...values('list', 0), ...values('answer', 1))),
  ];
}

/** RFC 6960, 4.2.1: responder and time are the first fields of the signed part, after an optional version. */
function responderAndTime(basic: Uint8Array): Uint8Array[] {
  const fields = childrenOf(firstOf(readWhole(basic, Tag.sequence)));
  const start = fields[0]?.tag === constructedContextTag(0) ? 1 : 0;
  return fields.slice(start, start + 2).map(({ raw }) => raw);
}

const once = (list: readonly { readonly der: Uint8Array }[]): Uint8Array[] => [
  ...new Map(list.map((entry) => [toHex(entry.der), entry.der])).values(),
];
