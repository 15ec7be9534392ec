import type { XmlDocument, XmlElement } from 'libxml2-wasm';

/** A ZODE public key from a document. */
export interface XmlKeyParams {
  /** OID of the key type. */
  readonly keyAlg: string;
  /** "urn:oid:" followed by the OID of the curve. */
  readonly namedCurve: string;
  readonly publicKey: Buffer;
}

export interface IssuerAndSerial {
  readonly issuer?: string;
  /** A decimal number. */
  readonly serial?: string;
}

/** Keys and certificates in a document. They help to find the certificate of the signer, but prove nothing. */
export interface XmlKeyInfo {
  /** SubjectPublicKeyInfo in Base64. `certificates` are in Base64, too. */
  readonly keys: readonly string[];
  readonly keysWithParams: readonly XmlKeyParams[];
  readonly certificates: readonly string[];
  readonly subjectNames: readonly string[];
  readonly issuersSerials: readonly IssuerAndSerial[];
  readonly subjectKeyIds: readonly string[];
}

const KEY_VALUES = {
  'GOSTR34102012-256-KeyValue': '1.2.643.7.1.1.1.1',
  'GOSTR34102012-512-KeyValue': '1.2.643.7.1.1.1.2',
  GOSTR34102001KeyValue: '1.2.643.2.2.19',
};

/** Limit for each kind of hint, because every key and certificate is tried. */
const MAX_OF_A_KIND = 100;

const HINTS = [
  ...['X509Certificate', 'DEREncodedKeyValue', 'X509SubjectName', 'X509SKI', 'X509IssuerSerial'],
  ...Object.keys(KEY_VALUES),
].join(' ');

/** Searches the whole document, not only the signature, because some programs store certificates elsewhere. */
export function parseKeyInfoFromSign(document: XmlDocument): XmlKeyInfo {
  // A single search for all names, because each search goes through the whole document.
  const hints = document.find(`//*[contains(" ${HINTS} ", concat(" ", local-name(), " "))]`) as XmlElement[];
  const all = (name: string): XmlElement[] =>
    hints.filter((hint) => hint.name === name).slice(0, MAX_OF_A_KIND);
  const texts = (name: string): string[] => all(name).map(({ content }) => content.trim());
  return {
    certificates: texts('X509Certificate'),
    keys: texts('DEREncodedKeyValue'),
    keysWithParams: Object.entries(KEY_VALUES).flatMap(([name, keyAlg]) =>
      all(name).flatMap((node) => parseKeyNode(node, keyAlg) ?? []),
    ),
    subjectNames: texts('X509SubjectName'),
    subjectKeyIds: texts('X509SKI'),
    issuersSerials: all('X509IssuerSerial')
      .map((node) => ({
        issuer: childText(node, 'X509IssuerName'),
        serial: childText(node, 'X509SerialNumber'),
      }))
      .filter(({ issuer, serial }) => issuer ?? serial),
  };
}

/** Returns undefined if the curve or the key is missing. */
export function parseKeyNode(node: XmlElement, keyAlg: string): XmlKeyParams | undefined {
  const namedCurve = node.get('*[local-name()="NamedCurve"]/@URI')?.content;
  const publicKey = childText(node, 'PublicKey');
  return namedCurve && publicKey
    ? { keyAlg, namedCurve, publicKey: Buffer.from(publicKey, 'base64') }
    : undefined;
}

const childText = (node: XmlElement, name: string): string | undefined =>
  node.get(`*[local-name()="${name}"]`)?.content.trim();
