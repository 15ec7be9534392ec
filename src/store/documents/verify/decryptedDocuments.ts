import { baseName } from '../../../shared/baseName';
import { isFileEncrypted } from '../../../shared/extensions';
import type { DocumentFileEntry } from '../../../types/documents';
import type { Nodes } from './reverseNode';
import { extensionOf, withoutExtension } from './withRelatives';

/** The second signature of "договор.pdf" is "договор(1).pdf.sig". */
const withoutNumbers = (path: string): string => path.replace(/ ?\(\d+\)(?=\.[^/\\]*$|$)/g, '');

/**
 * What is decrypted lies in a folder of its own, where no signature finds it that has come beside the encrypted file. Gives, for each
 * signature, the decrypted file that may be its document by its name; the check has to tell whether it is. Where one has the very name
 * no other counts: valid for that, the signature would make this one look signed.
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
    const document = withoutExtension(places.get(signature) ?? signature);
    const found = documents.get(document) ?? documents.get(withoutNumbers(document));
    return found === undefined ? [] : [found];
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
