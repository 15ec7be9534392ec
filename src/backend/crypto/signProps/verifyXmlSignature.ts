import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { DataFormat, pki } from '../../../../platform/crypto';
import {
  isSignedBy,
  isSignedWithKey,
  type IssuerAndSerial,
  type XmlKeyInfo,
  type XmlKeyParams,
  type XmlSignature,
} from '../../../../platform/documents/xmlSignature';
import { readXmlSignaturesInThread } from '../../../../platform/documents/readXmlSignaturesInThread';
import { transcodingXml, XmlEncodingError } from '../../../../platform/documents/xmlText';
import { asErrorMsg } from '../../failure';
import { statIfExists } from '../../files';
import { certStore } from '../../singletons';

export interface XmlVerifyInfo {
  /** The signature matches a known key, and the signed content is unchanged. */
  readonly verifyStatus: boolean;
  /** The certificate whose key made the signature. */
  readonly verificationCert?: pki.Certificate;
  /** The key that made the signature, if there is no certificate for it. It does not identify a person. */
  readonly verificationKey?: string | XmlKeyParams;
  /** The signature covers only a part of the document. */
  readonly isPartial: boolean;
  /** The document contains a certificate that may belong to the signer. */
  readonly hasCertificate: boolean;
  readonly keyInfo: XmlKeyInfo;
}

/**
 * Checks the signatures of an XML document with the keys that it names. Returns an empty array if there are none. If one of
 * several signatures cannot be checked, returns the reason in its place.
 */
export async function verifyXmlSignature(xmlPath: string): Promise<(XmlVerifyInfo | string)[]> {
  try {
    await statIfExists(xmlPath);
    const signatures = await readXmlSignaturesInThread(transcodingXml(await readFile(xmlPath)));
    const [first] = signatures;
    if (typeof first === 'string' && signatures.length === 1) throw new Error(first);
    return signatures.map((signature) => (typeof signature === 'string' ? signature : verify(signature)));
  } catch (error) {
    const title =
      error instanceof XmlEncodingError
        ? 'Неизвестная кодировка'
        : `Не удалось проверить подпись для файла ${basename(xmlPath)}`;
    throw asErrorMsg(error, 'verifyXmlSignature', { title });
  }
}

function verify(signature: XmlSignature): XmlVerifyInfo {
  const { keyInfo, isUnchanged, isPartial, hasCertificate } = signature;
  const made = (certificate: pki.Certificate) => isSignedBy(signature, certificate);
  const verificationCert =
    readCertificates(keyInfo.certificates).find(made) ??
    getCertForXmlParams(keyInfo.issuersSerials).find(made);
  const verificationKey = verificationCert
    ? undefined
    : [...keyInfo.keys, ...keyInfo.keysWithParams].find((key) => isSignedWithKey(signature, key));
  const verifyStatus = isUnchanged && (verificationCert ?? verificationKey) !== undefined;
  return { verifyStatus, verificationCert, verificationKey, isPartial, hasCertificate, keyInfo };
}

/** Skips certificates that cannot be read. Each one gets all others as `companions`, because its issuer may be among them. */
function readCertificates(texts: readonly string[]): pki.Certificate[] {
  const companions = texts.flatMap((text) => {
    try {
      return pki.Certificate.import(Buffer.from(text), DataFormat.PEM).data;
    } catch {
      return [];
    }
  });
  return companions.map((data) => new pki.Certificate({ data, companions }));
}

/**
 * Returns stored certificates with these serial numbers. Different CAs may use the same number, and issuer names have too many
 * spellings to compare them. So the caller must check which key fits the signature.
 */
export function getCertForXmlParams(issuersSerials: readonly IssuerAndSerial[]): pki.Certificate[] {
  return issuersSerials.flatMap((named) => {
    const serial = serialOf(named);
    const items = serial ? certStore.find({ type: ['CERTIFICATE'], serial }) : [];
    return items.map((item) => certStore.getCertificate(item));
  });
}

/** Converts the decimal serial number of an XML signature to hexadecimal, as the store needs it. */
export function serialOf({ serial = '' }: IssuerAndSerial): string | undefined {
  if (!/^\d+$/.test(serial)) return undefined;
  const digits = BigInt(serial).toString(16).toUpperCase();
  return digits.padStart(digits.length + (digits.length % 2), '0');
}
