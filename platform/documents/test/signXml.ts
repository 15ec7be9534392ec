import { execFileSync } from 'node:child_process';
import { openssl, type Holder } from '../../crypto/test/openssl';

const DS = 'http://www.w3.org/2000/09/xmldsig#';
const ZODE = 'urn:ietf:params:xml:ns:cpxmlsec:algorithms:';

/** Canonicalization methods by the option of xmllint that applies them. */
const FORMS = {
  '--c14n': 'http://www.w3.org/TR/2001/REC-xml-c14n-20010315',
  '--c14n11': 'http://www.w3.org/2006/12/xml-c14n11',
  '--exc-c14n': 'http://www.w3.org/2001/10/xml-exc-c14n#',
};

const canonical = (form: string, xml: string | Uint8Array): Buffer =>
  execFileSync('xmllint', [form, '-'], { input: xml });
const base64 = (bytes: Uint8Array): string => Buffer.from(bytes).toString('base64');

export interface XmlSigning {
  readonly form?: keyof typeof FORMS;
  /** Adds a PrefixList to the canonicalization method, as the messages of services do. */
  readonly withPrefixList?: boolean;
  /** Elements to sign instead of the whole document. The document must contain each one with its id. */
  readonly parts?: readonly { readonly id: string; readonly xml: string }[];
  /** Refers to the whole document by the id of its root element. */
  readonly rootId?: string;
  /** Bits of key and hash. */
  readonly size?: 256 | 512;
  /** Namespace declarations in scope where the signature stands. */
  readonly scope?: string;
  /** Excludes all signatures from the signed content, not only this one. */
  readonly withoutAll?: boolean;
  /** Content of KeyInfo. By default the certificate of the signer. */
  readonly keyInfo?: string;
  readonly objects?: string;
}

export const x509 = ({ certificate }: Pick<Holder, 'certificate'>): string =>
  `<ds:X509Data><ds:X509Certificate>${base64(certificate)}</ds:X509Certificate></ds:X509Data>`;

/**
 * Creates a signature element without the code under test: canonical forms by xmllint, hashes and signature by openssl.
 * `document` is the file before the signature is inserted.
 */
export function signXml(document: string | Uint8Array, signer: Holder, signing: XmlSigning = {}): string {
  const { form = '--c14n', size = 256, parts, scope = '', objects = '' } = signing;
  const method = (name: string) =>
    signing.withPrefixList
      ? `<ds:${name} Algorithm="${FORMS[form]}"><e:InclusiveNamespaces xmlns:e="${FORMS['--exc-c14n']}" PrefixList="soap"/></ds:${name}>`
      : `<ds:${name} Algorithm="${FORMS[form]}"/>`;
  const enveloped = signing.withoutAll
    ? `<ds:Transform Algorithm="http://www.w3.org/TR/1999/REC-xpath-19991116">
        <ds:XPath>not(ancestor-or-self::ds:Signature)</ds:XPath></ds:Transform>`
    : `<ds:Transform Algorithm="${DS}enveloped-signature"/>`;
  const digest = (bytes: Uint8Array) => openssl(['dgst', `-md_gost12_${size}`, '-binary'], { input: bytes });
  const reference = (uri: string, xml: string | Uint8Array, first = '') => `<ds:Reference URI="${uri}">
      <ds:Transforms>${first}${method('Transform')}</ds:Transforms>
      <ds:DigestMethod Algorithm="${ZODE}gostr34112012-${size}"/>
      <ds:DigestValue>${base64(digest(canonical(form, xml)))}</ds:DigestValue>
    </ds:Reference>`;
  const references = parts?.map(({ id, xml }) => reference(`#${id}`, xml)) ?? [
    reference(signing.rootId ? `#${signing.rootId}` : '', document, enveloped),
  ];
  const signedInfo = `<ds:SignedInfo xmlns:ds="${DS}"${scope}>
    ${method('CanonicalizationMethod')}
    <ds:SignatureMethod Algorithm="${ZODE}gostr34102012-gostr34112012-${size}"/>
    ${references.join('')}
  </ds:SignedInfo>`;
  const value = openssl(['dgst', `-md_gost12_${size}`, '-sign', signer.keyFile, '-binary'], {
    input: canonical(form, signedInfo),
  });
  return `<ds:Signature xmlns:ds="${DS}">${signedInfo.replace(`${scope}>`, '>')}
  <ds:SignatureValue>${base64(value)}</ds:SignatureValue>
  <ds:KeyInfo>${signing.keyInfo ?? x509(signer)}</ds:KeyInfo>${objects}</ds:Signature>`;
}

/** Inserts the signature at the end of the root element. */
export const enclose = (xml: string, signature: string): string => {
  const end = xml.lastIndexOf('</');
  return xml.slice(0, end) + signature + xml.slice(end);
};
