import type { XmlDocument, XmlElement } from 'libxml2-wasm';
import { pki, values } from '../../crypto';
import { loadXml } from '../xmlText';
import { DIGESTS, NAMESPACES, SIGNATURES } from './algorithms';
import { canonicalBytes, readCanonicalization } from './canonicalForm';
import { isPartial } from './isPartial';
import { parseKeyInfoFromSign, type XmlKeyInfo, type XmlKeyParams } from './keyInfo';
import {
  areUnchanged,
  elementsOf,
  readReferences,
  signaturePath,
  SIGNATURES_OF_DOCUMENT,
} from './references';
import { quoted, XmlSignatureError } from './XmlSignatureError';

export type { IssuerAndSerial, XmlKeyInfo, XmlKeyParams } from './keyInfo';
export { XmlSignatureError } from './XmlSignatureError';

/** A signature for which everything that needs the document is computed. Only the key is missing to verify it. */
export interface XmlSignature {
  readonly signed: values.SignatureValue;
  /** Whether the signed parts of the document still match their digests. */
  readonly isUnchanged: boolean;
  /** Whether the document contains more than the signature covers. */
  readonly isPartial: boolean;
  /** Digests of the signer's certificate, if the signature contains any. */
  readonly certificateDigests: readonly { readonly hashOid: string; readonly digest: Buffer }[];
  /** Whether there is a certificate that may be the signer's: in this signature, or outside all signatures of the document. */
  readonly hasCertificate: boolean;
  readonly keyInfo: XmlKeyInfo;
}

const CERTIFICATE = '*[local-name()="X509Certificate"]';

/** Limits the time for a hostile document, because each signature costs a pass over it. Contracts have fewer. */
const MAX_SIGNERS = 20;
/** `isPartial` examines every ds:Signature, also empty ones and countersignatures, so their number is limited, too. */
const MAX_SIGNATURES = 1000;

/**
 * Returns the signatures of the document, except for empty ones and countersignatures. A signature that cannot be checked is
 * replaced by a message for the user.
 */
export function readXmlSignatures(text: string): (XmlSignature | string)[] {
  return loadXml(text, (document) => {
    const signatures = elementsOf(document.root, SIGNATURES_OF_DOCUMENT);
    const isTooMany =
      signatures.length > MAX_SIGNERS ||
      (signatures.length > 0 && elementsOf(document.root, '//ds:Signature').length > MAX_SIGNATURES);
    if (isTooMany) throw new XmlSignatureError('В документе слишком много подписей');
    const keyInfo = parseKeyInfoFromSign(document);
    return signatures.map((signature, index) => {
      try {
        return { ...readSignature(document, text, signature, signaturePath(index)), keyInfo };
      } catch (error) {
        if (error instanceof XmlSignatureError) return error.message;
        throw error;
      }
    });
  });
}

function readSignature(
  document: XmlDocument,
  text: string,
  signature: XmlElement,
  path: string,
): Omit<XmlSignature, 'keyInfo'> {
  const [signedInfo, second] = elementsOf(signature, 'ds:SignedInfo');
  if (!signedInfo || second) throw new XmlSignatureError('Подпись составлена с ошибками');
  const method = signedInfo.get('ds:SignatureMethod/@Algorithm', NAMESPACES)?.content ?? '';
  const algorithm = SIGNATURES.get(method);
  if (!algorithm) throw new XmlSignatureError(`Алгоритм подписи ${quoted(method)} не поддерживается`);
  const [canonicalization] = elementsOf(signedInfo, 'ds:CanonicalizationMethod');
  if (!canonicalization) throw new XmlSignatureError('В подписи не указано преобразование');
  const references = readReferences(signature);
  return {
    signed: {
      data: canonicalBytes(document, readCanonicalization(canonicalization), signedInfo),
      signature: Buffer.from(signature.get('ds:SignatureValue', NAMESPACES)?.content ?? '', 'base64'),
      algorithm,
    },
    isUnchanged: areUnchanged(references, text, path),
    isPartial: isPartial(document, signature, references),
    certificateDigests: readCertificateDigests(signature),
    hasCertificate:
      (signature.get(`.//${CERTIFICATE}`) ??
        document.get(`//${CERTIFICATE}[not(ancestor::ds:Signature)]`, NAMESPACES)) !== null,
  };
}

/** ETSI TS 101 903, 7.2.2: the first `Cert` is the certificate of the signer, the others are its issuers. */
function readCertificateDigests(signature: XmlElement): XmlSignature['certificateDigests'] {
  const path =
    './/*[local-name()="SigningCertificate" or local-name()="SigningCertificateV2"]/*[local-name()="Cert"][1]/*[local-name()="CertDigest"]';
  // A countersignature inside contains the digest of another signer.
  const isOwn = (node: XmlElement) =>
    node.get('ancestor::ds:Signature[1]', NAMESPACES)?.isSameNode(signature);
  return elementsOf(signature, path)
    .filter(isOwn)
    .map((node) => ({
      hashOid: DIGESTS.get(node.get('ds:DigestMethod/@Algorithm', NAMESPACES)?.content ?? '') ?? '',
      digest: Buffer.from(node.get('ds:DigestValue', NAMESPACES)?.content ?? '', 'base64'),
    }));
}

/**
 * Whether the signature was made with the key of `certificate`. If the signature contains a certificate digest, other
 * certificates for the same key are rejected.
 */
export function isSignedBy(
  { signed, certificateDigests }: XmlSignature,
  certificate: pki.Certificate,
): boolean {
  const der = certificate.export();
  return (
    certificateDigests.every(({ hashOid, digest }) => values.digestOf(der, hashOid)?.equals(digest)) &&
    values.isSignedWith(certificate, signed)
  );
}

/** Like `isSignedBy`, but for a key without a certificate, which does not identify a person. */
export function isSignedWithKey({ signed }: XmlSignature, key: string | XmlKeyParams): boolean {
  const spki =
    typeof key === 'string'
      ? Buffer.from(key, 'base64')
      : values.zodePublicKey(key.namedCurve.replace(/^urn:oid:/i, ''), key.publicKey, key.keyAlg);
  return spki !== undefined && values.isSignedWith(spki, signed);
}
