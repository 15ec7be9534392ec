import { createHasher, hashBytes, hashNameByOid, type HashName } from '../algorithms/hash';
import { MANY, Tag, childrenOf, contextSet, expectTag, octetsOf, readBer, readWhole } from '../asn1/ber';
import { der, derOctets, derOid, derSequence } from '../asn1/der';
import { concatBytes, toHex } from '../bytes';
import { readAlgorithm } from '../x509/signed';
import { ContentError, readContent, withContent, type Content } from './content';
import type { SignedData } from './signedData';
import { AttributeOid, attributesOf, valuesOf, type Attribute, type SignerInfo } from './signerInfo';
import { digestAlgorithmOf } from './signingCertificate';
import { StructureReader } from './structureReader';

/** A signer with all that archive stamps cover. */
export interface ArchivedSigner {
  readonly signedData: SignedData;
  readonly signer: SignerInfo;
  /** Of a detached signature. */
  readonly content?: Content;
}

export const archivedContent = ({ signedData, content }: ArchivedSigner): Content => {
  const signed = signedData.content ?? content;
  if (!signed) throw new ContentError('Для проверки этого штампа нужен подписанный документ');
  return signed;
};

/** RFC 5126, 6.3.5: the signature, its stamps and the references; attributes without the tag and length around them. */
export const evidenceBytes = ({ signature, unsignedAttributes }: SignerInfo): Uint8Array =>
  concatBytes(
    signature,
    ...[AttributeOid.signatureTimeStamp, AttributeOid.certificateRefs, AttributeOid.revocationRefs]
      .flatMap((oid) => attributesOf(unsignedAttributes, oid))
      .map(({ raw }) => readBer(raw).body),
  );

/** The fields of a signer from its version to its signature, as they stand in the file. */
const signedFields = ({ raw }: SignerInfo): Uint8Array =>
  concatBytes(
    ...childrenOf(readBer(raw)).flatMap((field) => (field.tag === contextSet(1) ? [] : [field.raw])),
  );

const entriesOf = (field: Uint8Array): Uint8Array[] =>
  field.length === 0 ? [] : childrenOf(readBer(field), MANY).map(({ raw }) => raw);

/** ETSI EN 319 122-1, 5.5.2: each value is hashed together with its attribute's type. */
const attributeValues = (attribute: Attribute): Uint8Array[] =>
  valuesOf(attribute).map(({ raw }) => concatBytes(derOid(attribute.oid), raw));

/** The index that says which certificates, lists and attributes an archive stamp covers. */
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

/** Whether everything that the index names is still there, unchanged; what came later may stand beside it. */
export function isIndexKept(index: Uint8Array, { signedData, signer }: ArchivedSigner): boolean {
  const fields = childrenOf(readWhole(index, Tag.sequence));
  // The first form of the index may leave the hash out, which then is SHA-256.
  const isNamed = fields.length === 4;
  const hash = isNamed ? hashNameByOid(readAlgorithm(fields.shift()).oid) : 'sha256';
  if (!hash || fields.length !== 3) return false;
  const { unsignedAttributes } = signer;
  const present = [
    entriesOf(signedData.certificateField),
    entriesOf(signedData.revocationField),
    // The first form hashes attributes as a whole, the later ones value by value.
    [...unsignedAttributes.flatMap(attributeValues), ...unsignedAttributes.map(({ raw }) => raw)],
  ].map((values) => new Set(values.map((value) => toHex(hashBytes(hash, value)))));
  return fields.every((field, i) =>
    childrenOf(expectTag(field, Tag.sequence), MANY).every((entry) =>
      present[i]!.has(toHex(octetsOf(entry))),
    ),
  );
}

/** ETSI EN 319 122-1, 5.5.3: the content takes part by its digest, made with the same hash. */
export const archiveDigest = (
  { signedData, signer }: ArchivedSigner,
  index: Uint8Array,
  hash: HashName,
  contentDigest: Uint8Array,
): Uint8Array => hashBytes(hash, derOid(signedData.contentType), contentDigest, signedFields(signer), index);

/**
 * RFC 5126, 6.4.1, the older archive stamp: content, certificates, lists and the whole signer with the attributes that
 * it had then. Programs differ in whether these stand in their SET.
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
    .update(inSet ? der(contextSet(1), ...raws) : concatBytes(...raws))
    .digest();
}
