import { contextSet, readBer } from '../asn1/ber';
import { der, derInteger, derNull, derOctets, derOid, derSequence, derSetOf, derTime } from '../asn1/der';
import { equalBytes } from '../bytes';
import {
  digestNameOf,
  signDigestWith,
  signWith,
  signatureAlgorithmOf,
  type PrivateKey,
} from '../keys/privateKey';
import type { CertificateData } from '../x509/certificate';
import { readAlgorithm } from '../x509/signed';
import { encodeCertificateId } from './certificateId';
import { ContentError, digestContent, pinContent, type Content } from './content';
import { attribute, certificateValues } from './evidence';
import { DATA, type SignedData } from './signedData';
import { AttributeOid, attributesOf, readSignerInfo, withUnsigned, type SignerInfo } from './signerInfo';
import { digestAlgorithmOf, signingCertificateValue } from './signingCertificate';
import { isMadeWithKeyOf } from './verifySigner';

export interface SignRequest {
  /** A signature that gets one more signer; the others stay as they are, byte for byte. */
  readonly signedData?: SignedData;
  /** Not needed for a further signer of an attached signature. */
  readonly content?: Content;
  /** Of a new signature; a further signer follows the existing one. */
  readonly detached?: boolean;
  /** The bare form: the signature covers the content directly. */
  readonly withoutAttributes?: boolean;
  readonly certificate: CertificateData;
  readonly privateKey: PrivateKey;
  /** Certificates that the file carries besides the signer's own. */
  readonly chain?: readonly CertificateData[];
}

/** Signs at once, without any network service: CAdES-BES, or the bare form without attributes. */
export function sign(request: SignRequest): SignedData {
  const content = contentToSign(request);
  const digest = digestContent(content, digestNameOf(request.privateKey));
  return addSigner(request, content, makeSigner(request, digest));
}

export function contentToSign({ signedData, content }: SignRequest): Content {
  const signed = signedData?.content ?? content;
  if (!signed) throw new ContentError('Нет содержимого для подписи');
  return pinContent(signed);
}

/** The signer's part of the file; `more` are further signed attributes. */
export function makeSigner(
  request: SignRequest,
  digest: Uint8Array,
  more: readonly Uint8Array[] = [],
): SignerInfo {
  const { certificate, privateKey, signedData } = request;
  const hash = digestNameOf(privateKey);
  const signed = derSetOf([
    attribute(AttributeOid.contentType, derOid(signedData?.contentType ?? DATA)),
    attribute(AttributeOid.signingTime, derTime(new Date())),
    attribute(AttributeOid.messageDigest, derOctets(digest)),
    attribute(AttributeOid.signingCertificateV2, signingCertificateValue(certificate, hash)),
    ...more,
  ]);
  const { withoutAttributes } = request;
  const signer = readSignerInfo(
    readBer(
      derSequence(
        derInteger(1),
        encodeCertificateId(certificate),
        digestAlgorithmOf(hash),
        // RFC 5652, 5.3: stored under the tag [0], signed as the SET that it is
        ...(withoutAttributes ? [] : [der(contextSet(0), readBer(signed).body)]),
        signerAlgorithm(privateKey),
        derOctets(withoutAttributes ? signDigestWith(privateKey, digest) : signWith(privateKey, signed)),
      ),
    ),
  );
  if (!isMadeWithKeyOf(signer, certificate, digest)) {
    throw new Error('Закрытый ключ не от этого сертификата');
  }
  return signer;
}

/** Other programs name the key's algorithm here for ZODE keys, and some understand nothing else. */
const signerAlgorithm = (key: PrivateKey): Uint8Array =>
  key.kind === 'zode'
    ? derSequence(derOid(key.curve.size === 32 ? '1.2.643.7.1.1.1.1' : '1.2.643.7.1.1.1.2'), derNull())
    : signatureAlgorithmOf(key).der;

/** The file with one more signer; for a new signature also its frame. */
export function addSigner(request: SignRequest, content: Content, signer: SignerInfo): SignedData {
  const { signedData, certificate, chain = [], detached } = request;
  const ders = [certificate, ...chain].map(({ der: bytes }) => bytes);
  const algorithm = digestAlgorithmOf(digestNameOf(request.privateKey));
  if (!signedData) {
    const certificates = unite([], ders);
    return {
      version: 1,
      digestAlgorithms: [algorithm],
      contentType: DATA,
      // A digest can only stand for a content that lies elsewhere.
      content: detached || content.kind === 'digest' ? undefined : content,
      certificates,
      revocationLists: [],
      certificateField: der(contextSet(0), ...certificates),
      revocationField: new Uint8Array(),
      signers: [signer],
    };
  }
  const { certificateField: field, digestAlgorithms, signers } = signedData;
  const isKnown = digestAlgorithms.some((known) => oidIn(known) === oidIn(algorithm));
  const united = {
    ...signedData,
    digestAlgorithms: isKnown ? digestAlgorithms : [...digestAlgorithms, algorithm],
  };
  const missing = unite(signedData.certificates, ders).slice(signedData.certificates.length);
  if (missing.length === 0) return { ...united, signers: [...signers, signer] };
  // The older archive stamps cover the certificates as they are: new ones then stand with the new signer.
  const isSealed = signers.some(
    ({ unsignedAttributes }) => attributesOf(unsignedAttributes, AttributeOid.archiveTimeStampV2).length > 0,
  );
  if (isSealed) return { ...united, signers: [...signers, withUnsigned(signer, certificateValues(missing))] };
  return {
    ...united,
    certificates: [...signedData.certificates, ...missing],
    certificateField: der(contextSet(0), field.length > 0 ? readBer(field).body : field, ...missing),
    signers: [...signers, signer],
  };
}

const oidIn = (algorithm: Uint8Array): string => readAlgorithm(readBer(algorithm)).oid;

/** Both lists, each certificate once. */
function unite(first: readonly Uint8Array[], second: readonly Uint8Array[]): Uint8Array[] {
  const all = [...first];
  for (const der of second) if (!all.some((known) => equalBytes(known, der))) all.push(der);
  return all;
}
