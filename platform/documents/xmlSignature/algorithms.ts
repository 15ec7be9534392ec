/*
 * Tables that translate the algorithm URIs of XML signatures into what the cryptographic code and
 * libxml2 understand: OIDs for hashes and signatures, a mode and a comment flag for canonical
 * forms. A URI without an entry counts as unsupported; `readCanonicalization`, for example, then
 * throws.
 */
import { XmlC14NMode } from 'libxml2-wasm';

/**
 * The keys serve as prefixes in XPath queries such as `exc:InclusiveNamespaces`, so renaming one
 * breaks those queries.
 */
export const NAMESPACES = {
  ds: 'http://www.w3.org/2000/09/xmldsig#',
  exc: 'http://www.w3.org/2001/10/xml-exc-c14n#',
} as const;

/**
 * The standard hashes are spread over two namespaces: sha224 and sha384 belong to this one, sha256
 * and sha512 to the next. The prefixes cannot be swapped.
 */
const MORE = 'http://www.w3.org/2001/04/xmldsig-more#';
const ENCRYPTION = 'http://www.w3.org/2001/04/xmlenc#';

/** Documents use either of these prefixes for the national algorithms. */
const national = (table: Readonly<Record<string, string>>): [string, string][] =>
  ['urn:ietf:params:xml:ns:cpxmlsec:algorithms:', MORE].flatMap((prefix) =>
    Object.entries(table).map(([name, oid]): [string, string] => [prefix + name, oid]),
  );

/** OIDs of hashes by their names in XML signatures. */
export const DIGESTS: ReadonlyMap<string, string> = new Map([
  ...national({
    gostr3411: '1.2.643.2.2.9',
    'gostr34112012-256': '1.2.643.7.1.1.2.2',
    'gostr34112012-512': '1.2.643.7.1.1.2.3',
  }),
  [`${NAMESPACES.ds}sha1`, '1.3.14.3.2.26'],
  [`${MORE}sha224`, '2.16.840.1.101.3.4.2.4'],
  [`${ENCRYPTION}sha256`, '2.16.840.1.101.3.4.2.1'],
  [`${MORE}sha384`, '2.16.840.1.101.3.4.2.2'],
  [`${ENCRYPTION}sha512`, '2.16.840.1.101.3.4.2.3'],
]);

/**
 * OIDs of signature algorithms by their names in XML signatures. HMAC is not supported, because a shared secret does not
 * identify the signer.
 */
export const SIGNATURES: ReadonlyMap<string, string> = new Map([
  ...national({
    'gostr34102001-gostr3411': '1.2.643.2.2.3',
    'gostr34102012-gostr34112012-256': '1.2.643.7.1.1.3.2',
    'gostr34102012-gostr34112012-512': '1.2.643.7.1.1.3.3',
  }),
  [`${NAMESPACES.ds}rsa-sha1`, '1.2.840.113549.1.1.5'],
  [`${MORE}rsa-sha224`, '1.2.840.113549.1.1.14'],
  [`${MORE}rsa-sha256`, '1.2.840.113549.1.1.11'],
  [`${MORE}rsa-sha384`, '1.2.840.113549.1.1.12'],
  [`${MORE}rsa-sha512`, '1.2.840.113549.1.1.13'],
  [`${MORE}ecdsa-sha1`, '1.2.840.10045.4.1'],
  [`${MORE}ecdsa-sha224`, '1.2.840.10045.4.3.1'],
  [`${MORE}ecdsa-sha256`, '1.2.840.10045.4.3.2'],
  [`${MORE}ecdsa-sha384`, '1.2.840.10045.4.3.3'],
  [`${MORE}ecdsa-sha512`, '1.2.840.10045.4.3.4'],
]);

export interface CanonicalForm {
  readonly mode: 0 | 1 | 2;
  readonly withComments: boolean;
}

/**
 * Gives both variants of a method. The exclusive URI already ends in `#`, so only `WithComments`
 * is added; the other two need the `#` as well.
 */
const forms = (uri: string, mode: CanonicalForm['mode']): [string, CanonicalForm][] => [
  [uri, { mode, withComments: false }],
  [`${uri}${uri.endsWith('#') ? '' : '#'}WithComments`, { mode, withComments: true }],
];

export const CANONICAL_FORMS: ReadonlyMap<string, CanonicalForm> = new Map([
  ...forms('http://www.w3.org/TR/2001/REC-xml-c14n-20010315', XmlC14NMode.XML_C14N_1_0),
  ...forms('http://www.w3.org/2006/12/xml-c14n11', XmlC14NMode.XML_C14N_1_1),
  ...forms(NAMESPACES.exc, XmlC14NMode.XML_C14N_EXCLUSIVE_1_0),
]);

/**
 * This transform leaves out the signature that contains it, since a signature cannot cover its own
 * value.
 */
export const ENVELOPED = `${NAMESPACES.ds}enveloped-signature`;
export const XPATH_FILTER = 'http://www.w3.org/TR/1999/REC-xpath-19991116';
