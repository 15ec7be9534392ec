import type { XmlDocument, XmlElement, XmlNode } from 'libxml2-wasm';
import { values } from '../../crypto';
import { loadXml } from '../xmlText';
import { DIGESTS, ENVELOPED, NAMESPACES, XPATH_FILTER } from './algorithms';
import { canonicalBytes, DEFAULT_FORM, readCanonicalization, type Canonicalization } from './canonicalForm';
import { quoted, XmlSignatureError } from './XmlSignatureError';

/** ETSI TS 101 903, 7.2.4. Other documents may call the frame of the second party so. */
const COUNTERSIGNATURE =
  '*[local-name()="CounterSignature" and starts-with(namespace-uri(), "http://uri.etsi.org/01903/")]';

/** Wherever they stand. Empty frames wait for somebody to sign, and countersignatures are about signatures only. */
export const SIGNATURES_OF_DOCUMENT = `//ds:Signature[ds:SignedInfo and ds:SignatureValue and not(ancestor::${COUNTERSIGNATURE})]`;

/** The place of one of them, as long as nothing was removed. */
export const signaturePath = (index: number): string => `(${SIGNATURES_OF_DOCUMENT})[${index + 1}]`;

/** Which signatures a reference leaves out of what it covers. */
type LeftOut = 'none' | 'own' | 'all';

/** One part of the document that the signature covers. */
export interface Reference {
  /** Value of the element's Id; an empty text stands for the whole document. */
  readonly id: string;
  readonly leftOut: LeftOut;
  readonly form: Canonicalization;
  readonly hashOid: string;
  readonly digest: Buffer;
}

/** More than any document has; each one costs a pass over it. */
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
  // Anything else lies outside of the document, or is chosen by an expression that can leave out what matters.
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

/** The one expression in use: it leaves out the signatures of everybody. */
function isSignatureFilter(transform: XmlElement): boolean {
  if (transform.attr('Algorithm')?.value !== XPATH_FILTER) return false;
  const filter = transform.get('ds:XPath', NAMESPACES) as XmlElement | null;
  const prefix = /^not\(ancestor-or-self::([\w.-]+):Signature\)$/.exec(
    filter?.content.replace(/\s/g, '') ?? '',
  );
  return prefix?.[1] !== undefined && filter?.namespaceForPrefix(prefix[1]) === NAMESPACES.ds;
}

/** Whether every part is still what the signature at `path` says. */
export function areUnchanged(references: readonly Reference[], text: string, path: string): boolean {
  return (['none', 'own', 'all'] as const).every((leftOut) => {
    const alike = references.filter((reference) => reference.leftOut === leftOut);
    return (
      alike.length === 0 ||
      loadXml(text, (document) => {
        const own = document.get(path, NAMESPACES);
        const around = leftOut === 'own' ? own : document.get('/ds:Signature', NAMESPACES);
        // A signature around the document cannot be left out: nothing would remain.
        if (leftOut !== 'none' && around?.isSameNode(document.root)) return false;
        if (leftOut === 'own') own?.remove();
        if (leftOut === 'all') removeSignatures(document);
        return alike.every((reference) => isUnchanged(reference, document));
      })
    );
  });
}

function removeSignatures(document: XmlDocument): void {
  // Those inside another one go with it.
  for (const outermost of document.find('//ds:Signature[not(ancestor::ds:Signature)]', NAMESPACES))
    outermost.remove();
}

function isUnchanged({ id, form, hashOid, digest }: Reference, document: XmlDocument): boolean {
  const part = id === '' ? undefined : elementById(document, id);
  if (part === null) return false;
  // XMLDSig, 4.4.3.3: references of these forms never cover comments.
  const bytes = canonicalBytes(document, { ...form, withComments: false }, part);
  return values.digestOf(bytes, hashOid)?.equals(digest) ?? false;
}

/** The ids in each document, found in one pass: many references may name them. */
const knownIds = new WeakMap<XmlDocument, ReadonlyMap<string, XmlNode | 'several'>>();

function idsOf(document: XmlDocument): ReadonlyMap<string, XmlNode | 'several'> {
  const ids = new Map<string, XmlNode | 'several'>();
  for (const id of document.find('//@*[local-name()="Id" or local-name()="ID" or local-name()="id"]'))
    ids.set(id.content, ids.has(id.content) ? 'several' : id);
  knownIds.set(document, ids);
  return ids;
}

/** Null when there is none; two of them are refused, since others might read the one that nobody signed. */
export function elementById(document: XmlDocument, id: string): XmlElement | null {
  const found = (knownIds.get(document) ?? idsOf(document)).get(id);
  if (found === 'several')
    throw new XmlSignatureError(`В документе несколько элементов с именем ${quoted(id)}`);
  return found?.parent ?? null;
}
