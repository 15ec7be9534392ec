/*
 * Parses one signer of a CMS signature, and rebuilds it when unsigned attributes are added.
 * Attributes keep only their OID and original bytes; their values are decoded from those bytes on
 * request. A rebuilt signer goes through the same parser as one from a file, so its fields match
 * its new `raw`.
 */
import {
  BerError,
  Tag,
  childrenOf,
  constructedContextTag,
  expectTag,
  octetStringOf,
  oidOf,
  readBer,
  timeOf,
  type BerValue,
} from '../asn1/ber';
import { der, derSequence } from '../asn1/der';
import { readAlgorithm, type AlgorithmIdentifier } from '../x509/signed';
import { readCertificateId, type CertificateId } from './certificateId';

export const AttributeOid = {
  contentType: '1.2.840.113549.1.9.3',
  messageDigest: '1.2.840.113549.1.9.4',
  signingTime: '1.2.840.113549.1.9.5',
  signingCertificate: '1.2.840.113549.1.9.16.2.12',
  signingCertificateV2: '1.2.840.113549.1.9.16.2.47',
  contentTimeStamp: '1.2.840.113549.1.9.16.2.20',
  signatureTimeStamp: '1.2.840.113549.1.9.16.2.14',
  certificateRefs: '1.2.840.113549.1.9.16.2.21',
  revocationRefs: '1.2.840.113549.1.9.16.2.22',
  certificateValues: '1.2.840.113549.1.9.16.2.23',
  revocationValues: '1.2.840.113549.1.9.16.2.24',
  evidenceTimeStamp: '1.2.840.113549.1.9.16.2.25',
  archiveTimeStampV2: '1.2.840.113549.1.9.16.2.48',
  archiveTimeStampV3: '0.4.0.1733.2.4',
  hashIndex: '0.4.0.1733.2.5',
  hashIndexV2: '0.4.0.19122.1.4',
  hashIndexV3: '0.4.0.19122.1.5',
} as const;

export interface Attribute {
  readonly oid: string;
  /** Original bytes of the whole SEQUENCE. */
  readonly raw: Uint8Array;
}

/** One signer as stored in the file. Most byte arrays are views of `raw`, not copies. */
export interface SignerInfo extends CertificateId {
  readonly raw: Uint8Array;
  readonly digestAlgorithm: string;
  readonly signatureAlgorithm: AlgorithmIdentifier;
  readonly signature: Uint8Array;
  /** Undefined when the signature covers the content directly. */
  readonly signedAttributes: readonly Attribute[] | undefined;
  /** The signed attributes as the signature covers them: tagged as a SET, not as the stored [0] (RFC 5652, 5.4). */
  readonly signedBytes: Uint8Array | undefined;
  readonly unsignedAttributes: readonly Attribute[];
  readonly signingTime: Date | undefined;
}

function readAttribute(value: BerValue): Attribute {
  const [oid, values, ...rest] = childrenOf(expectTag(value, Tag.sequence));
  if (!oid || !values || rest.length > 0) throw new BerError('An attribute without its value');
  expectTag(values, Tag.set);
  return { oid: oidOf(oid), raw: value.raw };
}

/**
 * Parses `raw` again on each call. The second field must exist, which `readAttribute` has checked
 * for the attributes it returns. It does not check the number of values, so callers must expect
 * none or several.
 */
export const valuesOf = ({ raw }: Attribute): BerValue[] => childrenOf(childrenOf(readBer(raw))[1]!);

export function readSignerInfo(value: BerValue): SignerInfo {
  const fields = childrenOf(expectTag(value, Tag.sequence));
  // `splice` removes the three leading fields, so that `fields[0]` is the optional [0] with the
  // signed attributes, if there is one. Once `shift` has taken that out too, the signature
  // algorithm comes first in either case.
  const [version, id, digestAlgorithm] = fields.splice(0, 3);
  expectTag(version, Tag.integer);
  const signed = fields[0]?.tag === constructedContextTag(0) ? fields.shift() : undefined;
  const [algorithm, signature, unsigned, ...rest] = fields;
  if (!id || rest.length > 0) throw new BerError('A signer with wrong fields');
  const signedAttributes = signed && childrenOf(signed).map(readAttribute);
  // This is the time that the signer states. Only the first such attribute and its first value are
  // used.
  const time = signedAttributes?.find(({ oid }) => oid === AttributeOid.signingTime);
  const [timeValue] = time ? valuesOf(time) : [];
  return {
    raw: value.raw,
    ...readCertificateId(id),
    digestAlgorithm: readAlgorithm(digestAlgorithm).oid,
    signatureAlgorithm: readAlgorithm(algorithm),
    signature: octetStringOf(signature),
    signedAttributes,
    signedBytes: signed && der(Tag.set, signed.body),
    unsignedAttributes: unsigned
      ? childrenOf(expectTag(unsigned, constructedContextTag(1))).map(readAttribute)
      : [],
    signingTime: timeValue && timeOf(timeValue),
  };
}

/**
 * Returns every match, not just the first, so that callers can notice a repeated attribute.
 * Undefined `attributes` count as an empty list.
 */
export const attributesOf = (attributes: readonly Attribute[] | undefined, oid: string): Attribute[] =>
  (attributes ?? []).filter((attribute) => attribute.oid === oid);

/** Returns the signer with `attributes` added to its unsigned ones. The signature does not cover them, so it stays valid. */
export function withUnsigned(signer: SignerInfo, ...attributes: readonly Uint8Array[]): SignerInfo {
  // The old [1] field is dropped and written anew, with the earlier attributes first. The other
  // fields are copied from their original bytes, so the signed attributes and the signature stay
  // the same.
  const fields = childrenOf(readBer(signer.raw)).filter(({ tag }) => tag !== constructedContextTag(1));
  const all = [...signer.unsignedAttributes.map(({ raw }) => raw), ...attributes];
  const raw = derSequence(...fields.map((field) => field.raw), der(constructedContextTag(1), ...all));
  return readSignerInfo(readBer(raw));
}
