import type { XmlDocument, XmlElement } from 'libxml2-wasm';
import { NAMESPACES } from './algorithms';
import { isOfSignatures } from './vocabulary';

const HEADER =
  '*[local-name()="Security" and starts-with(namespace-uri(), "http://docs.oasis-open.org/wss/")]';
const HINTS = '//@*[namespace-uri()="http://www.w3.org/2001/XMLSchema-instance"]';

/**
 * Takes out of a document what is there for its signatures, and the hints for those who check schemas. Anybody can add to
 * these without a signature becoming wrong, so they say nothing. A document that stands in its own signature stays there.
 */
export function removeSignatures({ root }: XmlDocument): void {
  const remove = (path: string) => root.find(path, NAMESPACES).forEach((node) => node.remove());
  const isInSignature = root.get('self::ds:Signature', NAMESPACES) !== null;
  if (isInSignature) {
    remove('*[not(self::ds:Object)] | @* | ds:Object/@*');
    for (const object of root.find('ds:Object', NAMESPACES)) {
      if ((object.find('.//*') as XmlElement[]).every(isOfSignatures)) object.remove();
    }
  }
  const isOutermost = `count(ancestor::ds:Signature) = ${Number(isInSignature)} and not(ancestor::${HEADER})`;
  remove(`.//ds:Signature[${isOutermost}] | .//${HEADER}[${isOutermost}]`);
  remove(HINTS);
}
