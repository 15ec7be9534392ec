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
  /** The signature was made with the key below, and what it covers is unchanged. */
  readonly verifyStatus: boolean;
  /** The signer's: its key made the signature. */
  readonly verificationCert?: pki.Certificate;
  /** A bare key that made the signature, which tells nothing about a person. */
  readonly verificationKey?: string | XmlKeyParams;
  /** The document holds more than the signature covers. */
  readonly isPartial: boolean;
  /** The document brings a certificate that may be the signer's. */
  readonly hasCertificate: boolean;
  readonly keyInfo: XmlKeyInfo;
}

/**
 * Checks the signatures of a document with the keys that the document names; none when nobody has signed it. In the place of
 * one of several that cannot be checked stands the reason.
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

/** What cannot be read is nobody's certificate. The others help to find each other's issuers. */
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

/** Stored certificates with these serial numbers. Issuers are written in too many ways to compare: the key decides. */
export function getCertForXmlParams(issuersSerials: readonly IssuerAndSerial[]): pki.Certificate[] {
  return issuersSerials.flatMap((named) => {
    const serial = serialOf(named);
    const items = serial ? certStore.find({ type: ['CERTIFICATE'], serial }) : [];
    return items.map((item) => certStore.getCertificate(item));
  });
}

/** As everywhere else; XML has decimal numbers. */
export function serialOf({ serial = '' }: IssuerAndSerial): string | undefined {
  if (!/^\d+$/.test(serial)) return undefined;
  const digits = BigInt(serial).toString(16).toUpperCase();
  return digits.padStart(digits.length + (digits.length % 2), '0');
}
