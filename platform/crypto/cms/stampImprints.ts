import { createHasher, hashBytes, hashNameByOid, type HashName } from '../algorithms/hash';
import {
  LARGE_LIST_LIMIT,
  Tag,
  childrenOf,
  constructedContextTag,
  expectTag,
  octetsOf,
  readBer,
  readWhole,
} from '../asn1/ber';
import { der, derOctets, derOid, derSequence } from '../asn1/der';
import { concatBytes, toHex } from '../bytes';
import { readAlgorithm } from '../x509/signed';
import { ContentError, readContent, withContent, type Content } from './content';
import type { SignedData } from './signedData';
import { AttributeOid, attributesOf, valuesOf, type Attribute, type SignerInfo } from './signerInfo';
import { digestAlgorithmOf } from './signingCertificate';
import { StructureReader } from './structureReader';

/** A signer and everything else that an archive time stamp covers. */
export interface ArchivedSigner {
  readonly signedData: SignedData;
  readonly signer: SignerInfo;
  /** Detached signatures only. */
  readonly content?: Content;
}

export const archivedContent = ({ signedData, content }: ArchivedSigner): Content => {
  const signed = signedData.content ?? content;
  if (!signed) throw new ContentError('Для проверки этого штампа нужен подписанный документ');
  return signed;
};

/**
 * RFC 5126, 6.3.5: the data under an `evidenceTimeStamp` is the signature value, its time stamps and the references. The outer
 * tag and length of these attributes are left out.
 */
export const evidenceBytes = ({ signature, unsignedAttributes }: SignerInfo): Uint8Array =>
  concatBytes(
    signature,
    ...[AttributeOid.signatureTimeStamp, AttributeOid.certificateRefs, AttributeOid.revocationRefs]
      .flatMap((oid) => attributesOf(unsignedAttributes, oid))
      .map(({ raw }) => readBer(raw).body),
  );

/** Original bytes of all fields of a signer except its unsigned attributes. */
const signedFields = ({ raw }: SignerInfo): Uint8Array =>
  concatBytes(
    ...childrenOf(readBer(raw)).flatMap((field) =>
      field.tag === constructedContextTag(1) ? [] : [field.raw],
    ),
  );

const entriesOf = (field: Uint8Array): Uint8Array[] =>
  field.length === 0 ? [] : childrenOf(readBer(field), LARGE_LIST_LIMIT).map(({ raw }) => raw);

/** ETSI EN 319 122-1, 5.5.2: each value is hashed together with its attribute's type. */
const attributeValues = (attribute: Attribute): Uint8Array[] =>
  valuesOf(attribute).map(({ raw }) => concatBytes(derOid(attribute.oid), raw));

/** Makes the index of an archive time stamp: hashes of all certificates, CRLs and unsigned attributes that it covers. */
export function makeHashIndex({ signedData, signer }: ArchivedSigner, hash: HashName): Uint8Array {
  const hashes = (values: readonly Uint8Array[]) =>
    derSequence(...values.map((value) => derOctets(hashBytes(hash, value))));
  return derSequence(
    digestAlgorithmOf(hash),
    hashes(entriesOf(signedData.certificateField)),
    hashes(entriesOf(signedData.revocationField)),
    hashes(signer.unsignedAttributes.flatMap(attributeValues)),
  );
}

/** Whether everything in the index of an archive time stamp is still in the file, unchanged. Later additions are allowed. */
export function isIndexKept(index: Uint8Array, { signedData, signer }: ArchivedSigner): boolean {
  const fields = childrenOf(readWhole(index, Tag.sequence));
  // The first version of the index may omit its hash algorithm, which is SHA-256 then.
  const isNamed = fields.length === 4;
  const hash = isNamed ? hashNameByOid(readAlgorithm(fields.shift()).oid) : 'sha256';
  if (!hash || fields.length !== 3) return false;
  const { unsignedAttributes } = signer;
  const present = [
    entriesOf(signedData.certificateField),
    entriesOf(signedData.revocationField),
    // Accept both versions of the index: the first one has hashes of whole attributes, later ones have hashes of each value.
    [...unsignedAttributes.flatMap(attributeValues), ...unsignedAttributes.map(({ raw }) => raw)],
  ].map((values) => new Set(values.map((value) => toHex(hashBytes(hash, value)))));
  return fields.every((field, i) =>
    childrenOf(expectTag(field, Tag.sequence), LARGE_LIST_LIMIT).every((entry) =>
      present[i]!.has(toHex(octetsOf(entry))),
    ),
  );
}

/** The digest under an archive time stamp (ETSI EN 319 122-1, 5.5.3). `contentDigest` must be made with the same `hash`. */
export const archiveDigest = (
  { signedData, signer }: ArchivedSigner,
  index: Uint8Array,
  hash: HashName,
  contentDigest: Uint8Array,
): Uint8Array => hashBytes(hash, derOid(signedData.contentType), contentDigest, signedFields(signer), index);

/**
 * RFC 5126, 6.4.1: an archive time stamp of the older format (V2) covers content, certificates, CRLs, and the signer with the
 * unsigned `attributes` that existed before the stamp. Some programs hash these with the tag and length of their SET (`inSet`),
 * others without.
 */
export function oldArchiveDigest(
  archived: ArchivedSigner,
  attributes: readonly Attribute[],
  hash: HashName,
  inSet: boolean,
): Uint8Array {
  const { signedData, signer } = archived;
  const hasher = createHasher(hash);
  const { content } = signedData;
  if (content?.kind === 'enclosed') {
    withContent(content, (source) => {
      const reader = new StructureReader(source);
      const end = reader.endOf(reader.head(content.at));
      reader.eachByte(content.at, end, (piece) => hasher.update(piece));
    });
  } else {
    hasher.update(derSequence(derOid(signedData.contentType)));
    readContent(archivedContent(archived), (piece) => hasher.update(piece));
  }
  const raws = attributes.map(({ raw }) => raw);
  return hasher
    .update(signedData.certificateField)
    .update(signedData.revocationField)
    .update(signedFields(signer))
    .update(inSet ? der(constructedContextTag(1), ...raws) : concatBytes(...raws))
    .digest();
}
