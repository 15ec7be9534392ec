import type { XmlDocument, XmlElement } from 'libxml2-wasm';
import { NAMESPACES } from './algorithms';
import { isSignatureElement } from './isSignatureElement';

const HEADER =
  '*[local-name()="Security" and starts-with(namespace-uri(), "http://docs.oasis-open.org/wss/")]';
const HINTS = '//@*[namespace-uri()="http://www.w3.org/2001/XMLSchema-instance"]';

/**
 * Removes signatures, security headers and schema hints from a document. Anyone can change these without breaking a
 * signature, so they must not be taken for content. If the root element is a signature, the document inside it is kept.
 */
export function removeSignatures({ root }: XmlDocument): void {
  const remove = (path: string) => root.find(path, NAMESPACES).forEach((node) => node.remove());
  const isInSignature = root.get('self::ds:Signature', NAMESPACES) !== null;
  if (isInSignature) {
    remove('*[not(self::ds:Object)] | @* | ds:Object/@*');
    for (const object of root.find('ds:Object', NAMESPACES)) {
      if ((object.find('.//*') as XmlElement[]).every(isSignatureElement)) object.remove();
    }
  }
  const isOutermost = `count(ancestor::ds:Signature) = ${Number(isInSignature)} and not(ancestor::${HEADER})`;
  remove(`.//ds:Signature[${isOutermost}] | .//${HEADER}[${isOutermost}]`);
  remove(HINTS);
}
