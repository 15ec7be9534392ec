import { constructedContextTag, readBer } from '../asn1/ber';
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
import { encodeAttribute, certificateValues } from './evidence';
import { DATA, type SignedData } from './signedData';
import { AttributeOid, attributesOf, readSignerInfo, withUnsigned, type SignerInfo } from './signerInfo';
import { digestAlgorithmOf, signingCertificateValue } from './signingCertificate';
import { isMadeWithKeyOf } from './verifySigner';

export interface SignRequest {
  /** An existing signature to add a signer to. Its other signers stay the same, byte for byte. */
  readonly signedData?: SignedData;
  /** Not needed if `signedData` contains the document. */
  readonly content?: Content;
  /** New signatures only: an additional signer keeps the form of `signedData`. */
  readonly detached?: boolean;
  /** Without signed attributes, the signature covers the content directly. */
  readonly withoutAttributes?: boolean;
  readonly certificate: CertificateData;
  readonly privateKey: PrivateKey;
  /** Certificates to enclose besides the signer's own. */
  readonly chain?: readonly CertificateData[];
}

/** Signs without any network service. The result is CAdES-BES, or plain CMS if `withoutAttributes` is set. */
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

/** Makes the signature itself. `digest` is that of the content, `more` are additional signed attributes. */
export function makeSigner(
  request: SignRequest,
  digest: Uint8Array,
  more: readonly Uint8Array[] = [],
): SignerInfo {
  const { certificate, privateKey, signedData } = request;
  const hash = digestNameOf(privateKey);
  const signed = derSetOf([
    encodeAttribute(AttributeOid.contentType, derOid(signedData?.contentType ?? DATA)),
    encodeAttribute(AttributeOid.signingTime, derTime(new Date())),
    encodeAttribute(AttributeOid.messageDigest, derOctets(digest)),
    encodeAttribute(AttributeOid.signingCertificateV2, signingCertificateValue(certificate, hash)),
    ...more,
  ]);
  const { withoutAttributes } = request;
  const signer = readSignerInfo(
    readBer(
      derSequence(
        derInteger(1),
        encodeCertificateId(certificate),
        digestAlgorithmOf(hash),
        // RFC 5652, 5.4: the attributes are signed under the tag SET, but stored under the tag [0]
        ...(withoutAttributes ? [] : [der(constructedContextTag(0), readBer(signed).body)]),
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

/**
 * For ZODE keys, a signer's `signatureAlgorithm` names the algorithm of the key instead of the signature: other programs write
 * it so, and some accept nothing else.
 */
const signerAlgorithm = (key: PrivateKey): Uint8Array =>
  key.kind === 'zode'
    ? derSequence(derOid(key.curve.size === 32 ? '1.2.643.7.1.1.1.1' : '1.2.643.7.1.1.1.2'), derNull())
    : signatureAlgorithmOf(key).der;

/** Returns the existing signature with one more signer, or a new signature if there is none. */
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
      // If only the digest is known, there is no content to enclose.
      content: detached || content.kind === 'digest' ? undefined : content,
      certificates,
      revocationLists: [],
      certificateField: der(constructedContextTag(0), ...certificates),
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
  // V2 archive time stamps cover the certificate field: leave it unchanged and store new certificates with the new signer.
  const isSealed = signers.some(
    ({ unsignedAttributes }) => attributesOf(unsignedAttributes, AttributeOid.archiveTimeStampV2).length > 0,
  );
  if (isSealed) return { ...united, signers: [...signers, withUnsigned(signer, certificateValues(missing))] };
  return {
    ...united,
    certificates: [...signedData.certificates, ...missing],
    certificateField: der(
      constructedContextTag(0),
      field.length > 0 ? readBer(field).body : field,
      ...missing,
    ),
    signers: [...signers, signer],
  };
}

const oidIn = (algorithm: Uint8Array): string => readAlgorithm(readBer(algorithm)).oid;

/** Joins both lists, without duplicates. */
function unite(first: readonly Uint8Array[], second: readonly Uint8Array[]): Uint8Array[] {
  const all = [...first];
  for (const der of second) if (!all.some((known) => equalBytes(known, der))) all.push(der);
  return all;
}
