import { XmlCData, XmlComment, XmlElement, XmlText, type XmlDocument, type XmlNode } from 'libxml2-wasm';
import { NAMESPACES } from './algorithms';
import { elementById, elementsOf, type Reference } from './references';

const SCHEMA_HINTS = 'http://www.w3.org/2001/XMLSchema-instance';
/** What belongs to signatures themselves: times, certificates, stamps. */
const isOfSignatures = (uri: string): boolean =>
  uri === NAMESPACES.ds || uri.startsWith('http://uri.etsi.org/01903/');

function* childrenOf(element: XmlElement): Generator<XmlNode> {
  for (let child = element.firstChild; child; child = child.next) yield child;
}

function* pathUpwards(element: XmlElement | null): Generator<XmlElement> {
  for (let at = element; at; at = at.parent) yield at;
}

const includes = (elements: readonly XmlElement[], element: XmlElement): boolean =>
  elements.some((one) => one.isSameNode(element));

/**
 * Whether the document holds anything that the signature does not cover. A genuine signed part can be put into any
 * document, and whoever reads that one would take the rest for signed as well.
 */
export function isPartial(
  document: XmlDocument,
  signature: XmlElement,
  references: readonly Reference[],
): boolean {
  const parts = references.flatMap(({ id }) => (id === '' ? [] : (elementById(document, id) ?? [])));
  const frames = parts.flatMap((part) => [...pathUpwards(part.parent)]);

  /** Elements around signed parts are only a frame, as long as they say nothing themselves. */
  const isUnsigned = (node: XmlNode): boolean => {
    if (node instanceof XmlComment) return false;
    if (node instanceof XmlText || node instanceof XmlCData) return node.content.trim() !== '';
    if (!(node instanceof XmlElement)) return true;
    if (includes(parts, node)) return false;
    if (node.namespaceUri === NAMESPACES.ds && node.name === 'Signature') return hasUnsignedObject(node);
    if (!includes(frames, node)) return true;
    return (
      node.attrs.some(({ namespaceUri }) => namespaceUri !== SCHEMA_HINTS) ||
      [...childrenOf(node)].some(isUnsigned)
    );
  };

  /** A signature may hold documents as well. */
  const hasUnsignedObject = (one: XmlElement): boolean =>
    elementsOf(one, 'ds:Object')
      .filter((object) => !includes(parts, object))
      .flatMap((object) => [...childrenOf(object)])
      .some((node) => !(node instanceof XmlElement && isOfSignatures(node.namespaceUri)) && isUnsigned(node));

  const leftOut = references.some((reference) => reference.leftOut === 'all')
    ? elementsOf(document.root, '//ds:Signature')
    : [signature];
  if (leftOut.some(hasUnsignedObject)) return true;
  return !references.some(({ id }) => id === '') && topNodes(document.root).some(isUnsigned);
}

/** The root and what stands beside it, such as an instruction that names a style sheet. */
function topNodes(root: XmlElement): XmlNode[] {
  return root.find('/node()');
}
