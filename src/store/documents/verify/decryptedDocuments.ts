import { baseName } from '../../../shared/baseName';
import { isFileEncrypted } from '../../../shared/extensions';
import type { DocumentFileEntry } from '../../../types/documents';
import type { Nodes } from './reverseNode';
import { extensionOf, withoutExtension } from './withRelatives';

/** The second signature of "договор.pdf" is "договор(1).pdf.sig". */
const withoutNumbers = (path: string): string => path.replace(/ ?\(\d+\)(?=\.[^/\\]*$|$)/g, '');

/**
 * What is decrypted lies in a folder of its own: no signature that has come beside the encrypted file finds it there, and no decrypted
 * signature the document that lies beside its encrypted file. Gives, for each signature, the files that may be its document by their
 * names. The first that is there counts, once the check has told that it fits: valid for another, the signature would make it look signed.
 */
export function decryptedDocuments(nodes: Nodes): (signature: string) => readonly string[] {
  const places = new Map<string, string>();
  const documents = new Map<string, string>();
  for (const { id, children } of nodes) {
    const [inside] = children;
    if (!inside || !isFileEncrypted(extensionOf(id))) continue;
    places.set(inside.id, withoutExtension(id));
    documents.set(withoutExtension(id), inside.id);
  }
  return (signature) => {
    const place = places.get(signature);
    const document = withoutExtension(place ?? signature);
    const own = documents.get(document);
    if (own !== undefined) return [own];
    return [place && document, documents.get(withoutNumbers(document))].filter((path) => path !== undefined);
  };
}

const folderOf = (path: string): string => path.slice(0, path.length - baseName(path).length);

/**
 * Whether a signature has found no document yet, or one whose encrypted file holds another by now: that was decrypted anew, and the old
 * text must not vouch for the new one.
 */
export function isDocumentOutdated(
  { path, signProps, chosenDocument }: DocumentFileEntry,
  decrypted: readonly string[],
): boolean {
  const found = signProps?.[0]?.originalFile;
  if (decrypted.length === 0 || chosenDocument !== undefined) return false;
  return found === undefined || (!decrypted.includes(found) && folderOf(found) !== folderOf(path));
}
