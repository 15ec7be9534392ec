import type { XmlDocument, XmlElement } from 'libxml2-wasm';
import { CANONICAL_FORMS, NAMESPACES, type CanonicalForm } from './algorithms';
import { quoted, XmlSignatureError } from './XmlSignatureError';

export interface Canonicalization extends CanonicalForm {
  readonly inclusiveNamespacePrefixes?: string[];
}

/** Used for a reference that names no method (XMLDSig, 4.4.3.2). A SignedInfo without a method is rejected. */
export const DEFAULT_FORM: Canonicalization = { mode: 0, withComments: false };

/** Reads the method from a CanonicalizationMethod element, or from a Transform element. */
export function readCanonicalization(method: XmlElement): Canonicalization {
  const uri = method.attr('Algorithm')?.value ?? '';
  const form = CANONICAL_FORMS.get(uri);
  if (!form) throw new XmlSignatureError(`Преобразование ${quoted(uri)} не поддерживается`);
  const prefixes = method.get('exc:InclusiveNamespaces/@PrefixList', NAMESPACES)?.content.trim();
  return { ...form, ...(prefixes && { inclusiveNamespacePrefixes: prefixes.split(/\s+/) }) };
}

/** Returns the canonical bytes of `part`, or of the whole document if it is not given. */
export function canonicalBytes(document: XmlDocument, form: Canonicalization, part?: XmlElement): Uint8Array {
  const pieces: Buffer[] = [];
  const sink = {
    write: (piece: Uint8Array) => pieces.push(Buffer.from(piece)) && piece.length,
    close: () => true,
  };
  document.canonicalize(sink, { ...form, ...(part && { nodeSet: new Set([part]) }) });
  return Buffer.concat(pieces);
}
