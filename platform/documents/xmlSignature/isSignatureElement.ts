import type { XmlElement } from 'libxml2-wasm';
import { NAMESPACES } from './algorithms';

/** Namespaces of the elements that signatures consist of: keys, certificates, time stamps and the like. */
const VOCABULARY = [
  NAMESPACES.ds,
  NAMESPACES.exc,
  'http://www.w3.org/2009/xmldsig11#',
  'http://www.w3.org/2001/04/xmldsig-more#',
  'http://www.w3.org/2007/05/xmldsig-more#',
  'http://uri.etsi.org/01903/',
  'http://docs.oasis-open.org/wss/',
  'urn:ietf:params:xml:ns:cpxmlsec',
];
export const isSignatureElement = ({ namespaceUri }: XmlElement): boolean =>
  VOCABULARY.some((uri) => namespaceUri.startsWith(uri));
