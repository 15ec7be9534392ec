import { XmlCData, XmlComment, XmlElement, XmlText, type XmlDocument, type XmlNode } from 'libxml2-wasm';
import { NAMESPACES } from './algorithms';
import { elementById, elementsOf, type Reference } from './references';
import { isOfSignatures } from './vocabulary';

const SCHEMA_HINTS = 'http://www.w3.org/2001/XMLSchema-instance';

const CONTAINERS = 'Signature KeyInfo KeyValue X509Data Object Manifest SignatureProperties SignatureProperty'
  .split(' ')
  .map((name) => `self::ds:${name}`);
/** Elements that say something between the elements they are there for. */
const WITH_FREE_TEXT = `descendant-or-self::*[* or ${CONTAINERS.join(' or ')}][text()[normalize-space()]]`;

/** Signatures cover neither themselves nor comments: one between "10" and "0" makes people and programs read 10. */
const SPLIT_VALUE =
  '//*[comment() or ds:Signature][count(*) = count(ds:Signature)][count(text()[normalize-space()]) > 1]';

/** Holds a document inside the signature. */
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

/** Brings a signature along with its certificate and time. */
const isSecurityHeader = ({ name, namespaceUri }: XmlElement): boolean =>
  name === 'Security' && namespaceUri.startsWith('http://docs.oasis-open.org/wss/');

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
  const covered = references.flatMap(({ id, leftOut }) => {
    const part = id === '' ? null : elementById(document, id);
    return part ? { part, leftOut } : [];
  });
  const parts = covered.map(({ part }) => part);
  /** Stands in a part, and in no signature that is left out of it. */
  const isSigned = (element: XmlElement): boolean =>
    covered.some(({ part, leftOut }) => {
      const isEnd = (one: XmlElement): boolean =>
        one.isSameNode(part) ||
        (leftOut === 'own' && one.isSameNode(signature)) ||
        (leftOut === 'all' && isSignature(one));
      return [...pathUpwards(element)].find(isEnd)?.isSameNode(part) ?? false;
    });

  /** A signature is left out of what it covers, so whatever else stands in it is signed by nobody. */
  const holdsMore = (one: XmlElement): boolean =>
    elementsOf(one, './/*').some((element) => !isOfSignatures(element) && !isSigned(element)) ||
    elementsOf(one, WITH_FREE_TEXT).some((element) => !isSigned(element));

  if (document.get(SPLIT_VALUE, NAMESPACES)) return true;
  const signatures = elementsOf(document.root, '//ds:Signature');
  const leavesOutAll = references.some(({ leftOut }) => leftOut === 'all');
  if ((leavesOutAll ? signatures : [signature]).some(holdsMore)) return true;
  if (references.some(({ id }) => id === '')) return false;

  // Two signed parts could change places without a trace.
  const contents = parts.filter(
    (part) => (!isOfSignatures(part) || isObject(part)) && !(part.parent && isSigned(part.parent)),
  );
  if (contents.length !== 1) return true;
  const around = [...pathUpwards(contents[0]!.parent)];
  const isFrame = (element: XmlElement): boolean =>
    includes(around, element) || element.get('.//ds:Signature', NAMESPACES) !== null;

  /** Elements around the signed part and the signatures are only a frame, as long as they say nothing themselves. */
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

/** The root and what stands beside it, such as an instruction that names a style sheet. */
function topNodes(root: XmlElement): XmlNode[] {
  return root.find('/node()');
}
