import { writeFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { copyFile } from '../../../../platform/files/copyFile';
import { isSignatureOfOther } from '../../crypto/detachedContent';
import { cleanFileName, writeAllOrNone, withoutDirectionMarks } from '../../files';

export interface AttachmentToWrite {
  /** The name in the letter, which may be unsafe as a file name. */
  readonly filename?: string | null;
  readonly previewId?: number;
  readonly body: { readonly file: string } | { readonly content: Uint8Array };
}

/** Returns a safe file name without a path. Leading dots are removed, as they would hide the file. */
export function fileNameOf({ filename }: Pick<AttachmentToWrite, 'filename'>): string {
  const name = withoutDirectionMarks(filename ?? '').replace(/^[\s.]+/, '');
  return name ? cleanFileName(name) : 'Вложение';
}

/**
 * Writes all attachments into a folder under free names, or none of them, and returns the paths. Each detached signature gets a
 * name that matches its document, even if several documents have the same name.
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

/**
 * Returns a virtual path for each attachment, from which `writeAllOrNone` derives the file names. Names in a virtual folder are
 * unique. A signature gets the same virtual folder as its document, so that their file names match.
 */
async function pairUp(
  attachments: readonly AttachmentToWrite[],
  parts: readonly string[],
): Promise<string[]> {
  const places: string[] = [];
  const placed = new Map<string, readonly Placed[]>();
  const all = attachments.map((attachment, index) => ({
    ...{ index, name: fileNameOf(attachment), letter: String(attachment.previewId) },
  }));
  // Shortest names first, because each document must be placed before its signatures: `a.pdf` before `a.pdf.sig`.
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

/** How many documents are read at most to find the one that a signature belongs to. */
const MOST_CHECKS = 20;

/**
 * Returns the document that a signature was made for, or the first one if it fits none. In most letters the signatures are in
 * the order of their documents, so the one at `place` is tried first.
 */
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
