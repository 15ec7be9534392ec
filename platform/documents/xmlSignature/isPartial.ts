import { XmlCData, XmlComment, XmlElement, XmlText, type XmlDocument, type XmlNode } from 'libxml2-wasm';
import { NAMESPACES } from './algorithms';
import { elementById, elementsOf, type Reference } from './references';
import { isSignatureElement } from './isSignatureElement';

const SCHEMA_HINTS = 'http://www.w3.org/2001/XMLSchema-instance';

const CONTAINERS = 'Signature KeyInfo KeyValue X509Data Object Manifest SignatureProperties SignatureProperty'
  .split(' ')
  .map((name) => `self::ds:${name}`);
/** Elements of a signature that should contain only other elements, but also contain text. Such text may be unsigned. */
const WITH_FREE_TEXT = `descendant-or-self::*[* or ${CONTAINERS.join(' or ')}][text()[normalize-space()]]`;

/**
 * Values that are split by a comment or a signature, such as 10<!-- -->0. Signatures do not cover comments or themselves, so
 * anyone can insert one and make people and programs read 10 instead of 100.
 */
const SPLIT_VALUE =
  '//*[comment() or ds:Signature][count(*) = count(ds:Signature)][count(text()[normalize-space()]) > 1]';

/** Whether the element is a ds:Object, which can contain the signed document. */
const isObject = ({ name, namespaceUri }: XmlElement): boolean =>
  name === 'Object' && namespaceUri === NAMESPACES.ds;

function* childrenOf(element: XmlElement): Generator<XmlNode> {
  for (let child = element.firstChild; child; child = child.next) yield child;
}

function* pathUpwards(element: XmlElement | null): Generator<XmlElement> {
  for (let at = element; at; at = at.parent) yield at;
}

const isSignature = ({ name, namespaceUri }: XmlElement): boolean =>
  name === 'Signature' && namespaceUri === NAMESPACES.ds;

/** Whether the element is a WS-Security header, which contains a signature with its certificate and time. */
const isSecurityHeader = ({ name, namespaceUri }: XmlElement): boolean =>
  name === 'Security' && namespaceUri.startsWith('http://docs.oasis-open.org/wss/');

const includes = (elements: readonly XmlElement[], element: XmlElement): boolean =>
  elements.some((one) => one.isSameNode(element));

/**
 * Whether the document contains anything that the signature does not cover. A signed part could be copied into another
 * document, whose readers would take all of it for signed.
 */
export function isPartial(
  document: XmlDocument,
  signature: XmlElement,
  references: readonly Reference[],
): boolean {
  const covered = references.flatMap(({ id, leftOut }) => {
    const part = id === '' ? null : elementById(document, id);
    return part ? { part, leftOut } : [];
  });
  const parts = covered.map(({ part }) => part);
  /** Whether the element is in a signed part, and not in a signature that is excluded from this part. */
  const isSigned = (element: XmlElement): boolean =>
    covered.some(({ part, leftOut }) => {
      const isEnd = (one: XmlElement): boolean =>
        one.isSameNode(part) ||
        (leftOut === 'own' && one.isSameNode(signature)) ||
        (leftOut === 'all' && isSignature(one));
      return [...pathUpwards(element)].find(isEnd)?.isSameNode(part) ?? false;
    });

  /**
   * Whether a signature contains anything other than signature data. That would be unsigned, because signatures do not cover
   * themselves.
   */
  const holdsMore = (one: XmlElement): boolean =>
    elementsOf(one, './/*').some((element) => !isSignatureElement(element) && !isSigned(element)) ||
    elementsOf(one, WITH_FREE_TEXT).some((element) => !isSigned(element));

  if (document.get(SPLIT_VALUE, NAMESPACES)) return true;
  const signatures = elementsOf(document.root, '//ds:Signature');
  const leavesOutAll = references.some(({ leftOut }) => leftOut === 'all');
  if ((leavesOutAll ? signatures : [signature]).some(holdsMore)) return true;
  if (references.some(({ id }) => id === '')) return false;

  // Only one signed part is allowed: two could be swapped, and the signature would stay valid.
  const contents = parts.filter(
    (part) => (!isSignatureElement(part) || isObject(part)) && !(part.parent && isSigned(part.parent)),
  );
  if (contents.length !== 1) return true;
  const around = [...pathUpwards(contents[0]!.parent)];
  const isFrame = (element: XmlElement): boolean =>
    includes(around, element) || element.get('.//ds:Signature', NAMESPACES) !== null;

  /**
   * Whether a node has unsigned content. Elements around the signed part and the signatures are allowed if they have no text
   * and no attributes of their own.
   */
  const isUnsigned = (node: XmlNode): boolean => {
    if (node instanceof XmlComment) return false;
    if (node instanceof XmlText || node instanceof XmlCData) return node.content.trim() !== '';
    if (!(node instanceof XmlElement)) return true;
    if (includes(parts, node)) return false;
    if (isSignature(node)) return holdsMore(node);
    if (!isFrame(node)) return true;
    if (isSecurityHeader(node)) return holdsMore(node);
    return (
      node.attrs.some(({ namespaceUri }) => namespaceUri !== SCHEMA_HINTS) ||
      [...childrenOf(node)].some(isUnsigned)
    );
  };
  return topNodes(document.root).some(isUnsigned);
}

/** The root element and its siblings, such as a processing instruction that names a style sheet. */
function topNodes(root: XmlElement): XmlNode[] {
  return root.find('/node()');
}
