import { isFileEncrypted } from '../../../shared/files/extensions';
import { extensionOf, withoutExtension } from '../../../shared/files/pathExtension';
import { allNodes, type Nodes } from './reverseNode';

/** Removes the number of a duplicate: "договор(1).pdf.sig" is the second signature of "договор.pdf". */
const withoutNumbers = (path: string): string => path.replace(/ ?\(\d+\)(?=\.[^/\\]*$|$)/g, '');

/**
 * Removes the extension of a signature, but not the number that a browser has added after it: "договор.pdf.sig (1)" becomes
 * "договор.pdf (1)".
 */
const withoutSignatureExtension = (path: string): string => path.replace(/\.[^./\\]*?( ?\(\d+\))?$/, '$1');

const isEncrypted = (path: string): boolean => isFileEncrypted(extensionOf(path));

interface Expected {
  /** Where the document would be if nothing were encrypted. */
  readonly places: readonly string[];
  /** Files that may be the document; the first one that exists counts. */
  readonly documents: readonly string[];
}

/**
 * Each encrypted file is decrypted into a folder of its own, so a signature does not find its document there by name. Files are
 * matched as if they were beside their encrypted files: "договор.pdf" from "договор.pdf.enc" is the document of
 * "договор.pdf.sig".
 */
export function decryptedDocuments(nodes: Nodes): (signature: string) => Expected {
  const placeOf = new Map<string, string>();
  const decrypted = new Map<string, string>();
  for (const { id, children } of allNodes(nodes)) {
    const [inside] = children;
    if (!inside || !isEncrypted(id)) continue;
    placeOf.set(inside.id, withoutExtension(id));
    decrypted.set(withoutExtension(id), inside.id);
  }
  return (signature) => {
    const place = placeOf.get(signature);
    const document = withoutSignatureExtension(place ?? signature);
    const places = [document, withoutNumbers(document)];
    const own = decrypted.get(document);
    if (own !== undefined) return { places, documents: [own] };
    // An encrypted signature may belong to a document that is not encrypted, so also look beside the encrypted signature.
    const candidates = [place && withoutExtension(place), decrypted.get(withoutNumbers(document))];
    return { places, documents: candidates.filter((path) => path !== undefined) };
  };
}

export const expectedDocumentPaths = (encrypted: readonly string[]): ReadonlySet<string> =>
  new Set(encrypted.filter(isEncrypted).map(withoutExtension));

/** Expected paths of the documents that are being decrypted. A signature whose document may be one of them is checked later. */
export const pendingDocumentPaths = (nodes: Nodes): ReadonlySet<string> =>
  expectedDocumentPaths(allNodes(nodes).flatMap(({ id, blockProcess }) => (blockProcess ? id : [])));
