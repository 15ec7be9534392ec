import { createReadStream, createWriteStream } from 'node:fs';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';
import { DEFAULT_ATTACHMENTS_DIR } from '../../../constants/paths';
import type { AttachmentsOrder } from '../../../types/fileRequests';
import type { ListedAttachment } from '../../../types/messageAttachment';
import {
  cleanFileName,
  fillNewFile,
  isFileExists,
  joinInside,
  namesTogether,
  writeNewFile,
} from '../../files';
import { dataBase } from '../../singletons';
import { withAttachmentsOf } from './reloadAttachments';

type Wanted = AttachmentsOrder['attachedFiles'][number];
/** What is in an attachment; nothing when it is not to be had. */
type Body = { readonly file: string } | { readonly content: Uint8Array } | undefined;

/**
 * Writes attachments, or an archive of them, under free names into a folder; gives the paths. The contents of those of a stored
 * letter are copied from where they lie: they may be larger than the memory should be.
 */
export async function writeAttachments({
  attachedFiles,
  folder,
  isArchive,
}: AttachmentsOrder): Promise<string[]> {
  const write = (bodies: readonly Body[]): Promise<string[]> => {
    const files = bodies.map((body, index) => {
      // An empty file in its place would look like the real one.
      if (!body) throw new Error('Содержимое вложения не загружено');
      return { name: nameOf(attachedFiles[index]!), body };
    });
    return isArchive ? writeArchive(join(folder, 'files.zip'), files) : writeAll(folder, files);
  };
  // Looked up first: whoever takes attachments out of their letter again gives them other ids.
  const places = attachedFiles.map(placeAmongAlike);
  const bodies = await Promise.all(attachedFiles.map(storedBody));
  const letter = attachedFiles.find((_, index) => !bodies[index])?.previewId;
  if (!letter) return write(bodies);
  return withAttachmentsOf(letter, (found) =>
    write(attachedFiles.map((wanted, index) => bodies[index] ?? alike(found, wanted)[places[index]!])),
  );
}

interface NamedFile {
  readonly name: string;
  readonly body: NonNullable<Body>;
}

async function writeAll(folder: string, files: readonly NamedFile[]): Promise<string[]> {
  const paths: string[] = [];
  for (const { name, body } of files) {
    const path = join(folder, name);
    paths.push(
      'file' in body
        ? await fillNewFile(path, (part) => pipeline(createReadStream(body.file), createWriteStream(part)))
        : await writeNewFile(path, body.content),
    );
  }
  return paths;
}

async function writeArchive(path: string, files: readonly NamedFile[]): Promise<string[]> {
  const names = await namesTogether(files.map(({ name }) => name));
  const options = { compressionLevel: 9, mode: 0o100664 };
  const write = (part: string): Promise<void> => {
    const zip = new ZipFile();
    const output = zip.outputStream as Readable;
    zip.on('error', (error: Error) => output.destroy(error));
    for (const [index, { body }] of files.entries())
      if ('file' in body) zip.addFile(body.file, names[index]!, options);
      else zip.addBuffer(Buffer.from(body.content), names[index]!, options);
    zip.end();
    return pipeline(output, createWriteStream(part));
  };
  return [await fillNewFile(path, write)];
}

/** One plain name, whatever the letter says. */
function nameOf({ filename }: Wanted): string {
  const name = filename ?? '';
  return /^(\s*|\.{1,2})$/.test(name) ? 'Вложение' : cleanFileName(name);
}

/** What the caller has brought along, or the store has at hand. */
async function storedBody(wanted: Wanted): Promise<Body> {
  const { id, content, size } = wanted;
  if (content || !size) return { content: Buffer.from(content ?? '', 'base64') };
  const row = listed(wanted).find((one) => one.id === id);
  if (!row) return undefined;
  const file = row.contentPath && joinInside(DEFAULT_ATTACHMENTS_DIR, row.contentPath);
  if (file) return (await isFileExists(file)) ? { file } : undefined;
  const [stored] = await dataBase.getMessageAttachments(row.previewId, [row.id]);
  return stored?.content ? { content: Buffer.from(stored.content, 'base64') } : undefined;
}

const alike = <One extends Pick<Wanted, 'filename' | 'size'>>(
  all: readonly One[],
  { filename, size }: Wanted,
): One[] => all.filter((one) => one.filename === filename && one.size === size);

const listed = ({ previewId }: Wanted): ListedAttachment[] =>
  previewId ? dataBase.getAttachesInfo(previewId) : [];

/** Of several with one name and size, which is meant; once they have got other ids, their order tells. */
function placeAmongAlike(wanted: Wanted, _: number, all: readonly Wanted[]): number {
  const place = alike(listed(wanted), wanted).findIndex(({ id }) => id === wanted.id);
  return place >= 0 ? place : alike(all, wanted).indexOf(wanted);
}
