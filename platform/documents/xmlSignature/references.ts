import type { XmlDocument, XmlElement, XmlNode } from 'libxml2-wasm';
import { values } from '../../crypto';
import { loadXml } from '../xmlText';
import { DIGESTS, ENVELOPED, NAMESPACES, XPATH_FILTER } from './algorithms';
import { canonicalBytes, DEFAULT_FORM, readCanonicalization, type Canonicalization } from './canonicalForm';
import { quoted, XmlSignatureError } from './XmlSignatureError';

/**
 * ETSI TS 101 903, 7.2.4. The namespace is checked, too, because a contract may have an element of the same name for the
 * signature of the second party.
 */
const COUNTERSIGNATURE =
  '*[local-name()="CounterSignature" and starts-with(namespace-uri(), "http://uri.etsi.org/01903/")]';

/**
 * Signatures anywhere in the document, except for empty ones, which wait for a signer, and countersignatures, which cover
 * only other signatures.
 */
export const SIGNATURES_OF_DOCUMENT = `//ds:Signature[ds:SignedInfo and ds:SignatureValue and not(ancestor::${COUNTERSIGNATURE})]`;

/** XPath of a signature by its index. It is valid only until a signature is removed from the document. */
export const signaturePath = (index: number): string => `(${SIGNATURES_OF_DOCUMENT})[${index + 1}]`;

/** Which signatures a reference excludes from the content that it covers. */
type LeftOut = 'none' | 'own' | 'all';

/** One part of the document that the signature covers. */
export interface Reference {
  /** Value of the element's Id. An empty string stands for the whole document. */
  readonly id: string;
  readonly leftOut: LeftOut;
  readonly form: Canonicalization;
  readonly hashOid: string;
  readonly digest: Buffer;
}

/** Limits the time for a hostile signature, because each reference costs a pass over the document. Real ones have fewer. */
const MAX_REFERENCES = 20;

export const elementsOf = (parent: XmlElement, path: string): XmlElement[] =>
  parent.find(path, NAMESPACES) as XmlElement[];

export function readReferences(signature: XmlElement): Reference[] {
  const references = elementsOf(signature, 'ds:SignedInfo/ds:Reference');
  if (references.length === 0) throw new XmlSignatureError('Подпись ничего не охватывает');
  if (references.length > MAX_REFERENCES) throw new XmlSignatureError('В подписи слишком много ссылок');
  return references.map(readReference);
}

function readReference(reference: XmlElement): Reference {
  const uri = reference.attr('URI')?.value;
  // Other URIs point outside the document, or are XPointer expressions that could omit important parts.
  const id = uri === '' ? '' : /^#([^()'"]+)$/.exec(uri ?? '')?.[1];
  if (id === undefined)
    throw new XmlSignatureError(
      `Ссылка подписи не поддерживается: ${uri === undefined ? 'без адреса' : quoted(uri)}`,
    );
  const method = reference.get('ds:DigestMethod/@Algorithm', NAMESPACES)?.content ?? '';
  const hashOid = DIGESTS.get(method);
  if (!hashOid) throw new XmlSignatureError(`Алгоритм хэша ${quoted(method)} не поддерживается`);
  const digest = Buffer.from(reference.get('ds:DigestValue', NAMESPACES)?.content ?? '', 'base64');
  return { id, hashOid, digest, ...readTransforms(elementsOf(reference, 'ds:Transforms/ds:Transform')) };
}

function readTransforms(transforms: readonly XmlElement[]): Pick<Reference, 'leftOut' | 'form'> {
  let leftOut: LeftOut = 'none';
  for (const [i, transform] of transforms.entries()) {
    if (transform.attr('Algorithm')?.value === ENVELOPED) leftOut = leftOut === 'all' ? 'all' : 'own';
    else if (isSignatureFilter(transform)) leftOut = 'all';
    else {
      const form = readCanonicalization(transform);
      if (i < transforms.length - 1) throw new XmlSignatureError('Порядок преобразований не поддерживается');
      return { leftOut, form };
    }
  }
  return { leftOut, form: DEFAULT_FORM };
}

/** Whether the transform is the XPath filter that excludes all signatures. Other XPath filters are not supported. */
function isSignatureFilter(transform: XmlElement): boolean {
  if (transform.attr('Algorithm')?.value !== XPATH_FILTER) return false;
  const filter = transform.get('ds:XPath', NAMESPACES) as XmlElement | null;
  const prefix = /^not\(ancestor-or-self::([\w.-]+):Signature\)$/.exec(
    filter?.content.replace(/\s/g, '') ?? '',
  );
  return prefix?.[1] !== undefined && filter?.namespaceForPrefix(prefix[1]) === NAMESPACES.ds;
}

/** Whether all referenced parts match their digests. `path` is the XPath of the signature. */
export function areUnchanged(references: readonly Reference[], text: string, path: string): boolean {
  return (['none', 'own', 'all'] as const).every((leftOut) => {
    const alike = references.filter((reference) => reference.leftOut === leftOut);
    return (
      alike.length === 0 ||
      loadXml(text, (document) => {
        const own = document.get(path, NAMESPACES);
        const around = leftOut === 'own' ? own : document.get('/ds:Signature', NAMESPACES);
        // If the root element is a signature, excluding it would leave nothing.
        if (leftOut !== 'none' && around?.isSameNode(document.root)) return false;
        if (leftOut === 'own') own?.remove();
        if (leftOut === 'all') removeSignatures(document);
        return alike.every((reference) => isUnchanged(reference, document));
      })
    );
  });
}

function removeSignatures(document: XmlDocument): void {
  // Only the outermost signatures, because those inside are removed with them.
  for (const outermost of document.find('//ds:Signature[not(ancestor::ds:Signature)]', NAMESPACES))
    outermost.remove();
}

function isUnchanged({ id, form, hashOid, digest }: Reference, document: XmlDocument): boolean {
  const part = id === '' ? undefined : elementById(document, id);
  if (part === null) return false;
  // XMLDSig, 4.4.3.3: references to an id or to the whole document never cover comments.
  const bytes = canonicalBytes(document, { ...form, withComments: false }, part);
  return values.digestOf(bytes, hashOid)?.equals(digest) ?? false;
}

/** Cache of the ids in each document, so that many references need only one search. */
const knownIds = new WeakMap<XmlDocument, ReadonlyMap<string, XmlNode | 'several'>>();

function idsOf(document: XmlDocument): ReadonlyMap<string, XmlNode | 'several'> {
  const ids = new Map<string, XmlNode | 'several'>();
  for (const id of document.find('//@*[local-name()="Id" or local-name()="ID" or local-name()="id"]'))
    ids.set(id.content, ids.has(id.content) ? 'several' : id);
  knownIds.set(document, ids);
  return ids;
}

/** Returns null if there is no such element. Throws if there are several, because other programs might read the unsigned one. */
export function elementById(document: XmlDocument, id: string): XmlElement | null {
  const found = (knownIds.get(document) ?? idsOf(document)).get(id);
  if (found === 'several')
    throw new XmlSignatureError(`В документе несколько элементов с именем ${quoted(id)}`);
  return found?.parent ?? null;
}
