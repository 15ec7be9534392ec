import { createHash } from 'node:crypto';
import type { HashName } from '../algorithms/hash';
import { equalBytes } from '../bytes';
import { parseTimeStampToken, verifyTimeStamp, type TimeStampVerdict } from '../trust/timeStamp';
import { digestContent } from './content';
import { carriedCertificates } from './evidence';
import { readSignedData } from './signedData';
import { AttributeOid, attributesOf, valuesOf, type SignerInfo } from './signerInfo';
import {
  archiveDigest,
  archivedContent,
  evidenceBytes,
  isIndexKept,
  oldArchiveDigest,
  type ArchivedSigner,
} from './stampImprints';

/**
 * CAdES levels. BES names the signer's certificate. Each further level adds something: T a time stamp of the signature, XLT1
 * certificates and revocation data with a second time stamp, A an archive time stamp. 'none' is plain CMS.
 */
export type CadesLevel = 'none' | 'BES' | 'T' | 'XLT1' | 'A';

const hasAttribute = ({ unsignedAttributes }: SignerInfo, oid: string): boolean =>
  unsignedAttributes.some((attribute) => attribute.oid === oid);

/** Returns the level that the signer's attributes claim. Whether their time stamps are valid is up to `checkStamp`. */
export function cadesLevel(signer: SignerInfo): CadesLevel {
  const isCades = [AttributeOid.signingCertificate, AttributeOid.signingCertificateV2].some(
    (oid) => attributesOf(signer.signedAttributes, oid).length > 0,
  );
  if (!isCades) return 'none';
  if (stampsOf(signer, 'archive').length > 0) return 'A';
  if (!hasAttribute(signer, AttributeOid.signatureTimeStamp)) return 'BES';
  // Certificates and revocation data without `evidenceTimeStamp` (level "X Long") only count as level T.
  const isEvidenceStamped = [
    AttributeOid.certificateValues,
    AttributeOid.revocationValues,
    AttributeOid.evidenceTimeStamp,
  ].every((oid) => hasAttribute(signer, oid));
  return isEvidenceStamped ? 'XLT1' : 'T';
}

/**
 * What a time stamp covers: the content, the signature value, the signature with references to its certificates and revocation
 * data ("evidence"), or everything.
 */
export type StampKind = 'content' | 'signature' | 'evidence' | 'archive';

const STAMP_ATTRIBUTES: Readonly<Record<StampKind, readonly string[]>> = {
  content: [AttributeOid.contentTimeStamp],
  signature: [AttributeOid.signatureTimeStamp],
  evidence: [AttributeOid.evidenceTimeStamp],
  archive: [AttributeOid.archiveTimeStampV2, AttributeOid.archiveTimeStampV3],
};

/** The signer's time-stamp tokens of one kind (DER), in the order of the file. */
export const stampsOf = (signer: SignerInfo, kind: StampKind): Uint8Array[] =>
  ((kind === 'content' ? signer.signedAttributes : signer.unsignedAttributes) ?? [])
    .filter(({ oid }) => STAMP_ATTRIBUTES[kind].includes(oid))
    .flatMap((attribute) => valuesOf(attribute).map(({ raw }) => raw));

export interface StampQuestion extends ArchivedSigner {
  readonly kind: StampKind;
  readonly token: Uint8Array;
}

/** Checks the token's signature, the key usage of its service, and that it was made for this very signature. */
export function checkStamp(question: StampQuestion): TimeStampVerdict {
  const { signedData, signer, kind, token } = question;
  const certificates = carriedCertificates(signedData, signer);
  const verify = (stamped: Uint8Array | ((hash: HashName) => Uint8Array)) =>
    verifyTimeStamp({ token: parseTimeStampToken(token), stamped, certificates });
  switch (kind) {
    case 'content':
      return verify((hash) => digestContent(archivedContent(question), hash));
    case 'signature':
      return verify(signer.signature);
    case 'evidence':
      return verify(evidenceBytes(signer));
    case 'archive': {
      const isOld = attributesOf(signer.unsignedAttributes, AttributeOid.archiveTimeStampV2).some(
        (attribute) => valuesOf(attribute).some(({ raw }) => equalBytes(raw, token)),
      );
      return isOld ? checkOldArchiveStamp(question, verify) : checkArchiveStamp(question, verify);
    }
  }
}

type Verify = (stamped: (hash: HashName) => Uint8Array) => TimeStampVerdict;

const HASH_INDEXES: readonly string[] = [
  AttributeOid.hashIndex,
  AttributeOid.hashIndexV2,
  AttributeOid.hashIndexV3,
];

const NO_DIGEST = new Uint8Array();

/** Checks a V3 archive time stamp. Its index, which lists what it covers, is an unsigned attribute of the token's own signer. */
function checkArchiveStamp(question: StampQuestion, verify: Verify): TimeStampVerdict {
  const [service] = readSignedData(question.token).signers;
  const indexes = (service?.unsignedAttributes ?? []).filter(({ oid }) => HASH_INDEXES.includes(oid));
  const index = indexes.length === 1 ? valuesOf(indexes[0]!)[0] : undefined;
  const isKept = index !== undefined && isIndexKept(index.raw, question);
  return verify((hash) =>
    isKept
      ? archiveDigest(question, index.raw, hash, digestContent(archivedContent(question), hash))
      : NO_DIGEST,
  );
}

const MOST_TIMES = 1000;
const archiveTimes = new Map<string, number>();

/**
 * Returns the time of an archive time stamp. Cached, because checking a stamp of the older format (V2) needs the times of all
 * others: parsing hundreds again and again takes seconds.
 */
function archiveTimeOf(token: Uint8Array): number {
  const key = createHash('sha256').update(token).digest('base64');
  let time = archiveTimes.get(key);
  if (time === undefined) {
    time = parseTimeStampToken(token).time.getTime();
    if (archiveTimes.size >= MOST_TIMES) archiveTimes.clear();
    archiveTimes.set(key, time);
  }
  return time;
}

function checkOldArchiveStamp(question: StampQuestion, verify: Verify): TimeStampVerdict {
  const time = archiveTimeOf(question.token);
  const attributes = question.signer.unsignedAttributes.filter(
    (attribute) =>
      !STAMP_ATTRIBUTES.archive.includes(attribute.oid) ||
      valuesOf(attribute).every(({ raw }) => archiveTimeOf(raw) < time),
  );
  const verdicts = [true, false].map((inSet) =>
    verify((hash) => oldArchiveDigest(question, attributes, hash, inSet)),
  );
  return verdicts.find(({ state }) => state === 'valid') ?? verdicts[0]!;
}
