import { writeFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { copyFile } from '../../../../platform/files/copyFile';
import { isSignatureOfOther } from '../../crypto/detachedContent';
import { cleanFileName, writeAllOrNone, withoutDirectionMarks } from '../../files';

export interface AttachmentToWrite {
  /** As the letter says. */
  readonly filename?: string | null;
  /** The letter that it came with. */
  readonly previewId?: number;
  readonly body: { readonly file: string } | { readonly content: Uint8Array };
}

/** One plain name, whatever the letter says. A dot at its beginning would hide the file. */
export function fileNameOf({ filename }: Pick<AttachmentToWrite, 'filename'>): string {
  const name = withoutDirectionMarks(filename ?? '').replace(/^[\s.]+/, '');
  return name ? cleanFileName(name) : 'Вложение';
}

/**
 * Writes attachments into a folder under free names, and gives their paths: all of them, or none. There each detached signature lies
 * beside the document that it was made for, also when several have one name.
 */
export function writeAttachmentFiles(
  folder: string,
  attachments: readonly AttachmentToWrite[],
): Promise<string[]> {
  const writers = attachments.map(
    ({ body }) =>
      (part: string) =>
        'file' in body ? copyFile(body.file, part) : writeFile(part, body.content),
  );
  return writeAllOrNone(folder, writers, async (parts) => {
    const places = await pairUp(attachments, parts);
    const written = new Map(places.map((place, index) => [place, parts[index]!]));
    const isOthers = (signature: string, document: string) =>
      isSignatureOfOther(written.get(signature) ?? signature, written.get(document) ?? document, signature);
    return { places, isOthers };
  });
}

interface Placed {
  readonly folder: string;
  readonly part: string;
}

/** Puts those that belong together into one imagined folder, and no two of one name. */
async function pairUp(
  attachments: readonly AttachmentToWrite[],
  parts: readonly string[],
): Promise<string[]> {
  const places: string[] = [];
  const placed = new Map<string, readonly Placed[]>();
  const all = attachments.map((attachment, index) => ({
    ...{ index, name: fileNameOf(attachment), letter: String(attachment.previewId) },
  }));
  // A document has a shorter name than its signature.
  for (const { index, name, letter } of all.toSorted((one, other) => one.name.length - other.name.length)) {
    const part = parts[index]!;
    const keyOf = (wanted: string) => join(letter, wanted.normalize());
    const namesakes = placed.get(keyOf(name)) ?? [];
    const documents = placed.get(keyOf(basename(name, extname(name)))) ?? [];
    const document = await findDocument(documents, namesakes.length, ({ part: path }) =>
      isSignatureOfOther(part, path, name),
    );
    const wanted = document?.folder ?? letter;
    const isTaken = namesakes.some(({ folder }) => folder === wanted);
    const folder = isTaken ? join(letter, String(index)) : wanted;
    placed.set(keyOf(name), [...namesakes, { folder, part }]);
    places[index] = join(folder, name);
  }
  return places;
}

/** Each check reads a document. */
const MOST_CHECKS = 20;

/** What a signature was made for: in most letters the n-th one for the n-th document. A broken one stays with the first. */
export async function findDocument<Document>(
  documents: readonly Document[],
  place: number,
  isOther: (document: Document) => Promise<boolean>,
): Promise<Document | undefined> {
  if (documents.length > 1) {
    const likely = [...documents.slice(place, place + 1), ...documents].slice(0, MOST_CHECKS);
    for (const document of likely) if (!(await isOther(document))) return document;
  }
  return documents[0];
}
