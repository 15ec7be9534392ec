import { basename, join } from 'node:path';
import type { Readable } from 'node:stream';
import { ZipFile } from 'yazl';
import { streamToFile } from '../../../../platform/files/streamToFile';
import { DEFAULT_ATTACHMENTS_DIR } from '../../../constants/paths';
import type { AttachmentsOrder } from '../../../types/fileRequests';
import type { ListedAttachment } from '../../../types/messageAttachment';
import { isAttachFileWhole } from '../../database/messageFiles';
import { fillUnsignedFile, inTempSubfolder, joinInside } from '../../files';
import { dataBase } from '../../singletons';
import { alike, withAttachmentsOf } from './reloadAttachments';
import { type AttachmentToWrite, writeAttachmentFiles } from './writeAttachmentFiles';

type Wanted = AttachmentsOrder['attachedFiles'][number];
/** What is in an attachment; nothing when it is not to be had. */
type Body = AttachmentToWrite['body'] | undefined;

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
      if (!body) throw new Error(whyLacking(attachedFiles[index]!));
      return { ...attachedFiles[index]!, body };
    });
    return isArchive ? writeArchive(join(folder, 'files.zip'), files) : writeAttachmentFiles(folder, files);
  };
  // Looked up first: attachments have other ids while they are taken out of their letter again. Once for all files of a letter.
  const letters = new Set(attachedFiles.map(({ previewId = 0 }) => previewId));
  const lists = new Map(Array.from(letters, (letter) => [letter, listOf(letter)]));
  const listed = ({ previewId = 0 }: Wanted) => lists.get(previewId)!;
  const places = attachedFiles.map((wanted) => placeAmongAlike(wanted, listed(wanted)));
  const placed = <One>(found: readonly One[], wanted: Wanted, index: number): One | undefined => {
    if (places[index]! >= 0) return found[places[index]!];
    // The store has lost them, or is just storing them anew: their order tells when all are wanted.
    const all = alike(
      attachedFiles.filter(({ previewId }) => previewId === wanted.previewId),
      wanted,
    );
    return all.length === found.length ? found[all.indexOf(wanted)] : undefined;
  };
  const bodies = await Promise.all(attachedFiles.map((wanted) => storedBody(wanted, listed(wanted))));
  const lacking = new Set(
    attachedFiles.flatMap(({ previewId }, index) => (!bodies[index] && previewId) || []),
  );
  const writeWith = (known: readonly Body[], [letter, ...others]: readonly number[]): Promise<string[]> =>
    letter === undefined
      ? write(known)
      : withAttachmentsOf(letter, (found) => {
          const take = (wanted: Wanted, index: number): Body =>
            wanted.previewId === letter ? placed(alike(found, wanted), wanted, index) : undefined;
          return writeWith(
            // Their stored files have just been written anew: that of one may be under another's name.
            attachedFiles.map((wanted, index) => take(wanted, index) ?? known[index]),
            others,
          );
        });
  return writeWith(bodies, [...lacking]);
}

/** What was encrypted is in its letter alone: without the key it is out of reach, though the text can still be read. */
const whyLacking = ({ previewId = 0 }: Wanted): string =>
  dataBase.getPreviewById(previewId)?.isEncrypted
    ? 'Не удалось расшифровать письмо с вложением. Возможно, его ключ удалён'
    : 'Содержимое вложения не загружено';

const writeArchive = (path: string, files: readonly AttachmentToWrite[]): Promise<string[]> =>
  inTempSubfolder(async (folder) => {
    const written = await writeAttachmentFiles(folder, files);
    const write = (part: string): Promise<void> => {
      const zip = new ZipFile();
      const output = zip.outputStream as Readable;
      zip.on('error', (error: Error) => output.destroy(error));
      for (const file of written) zip.addFile(file, basename(file), { compressionLevel: 9, mode: 0o100664 });
      zip.end();
      return streamToFile(output, part);
    };
    return [await fillUnsignedFile(path, write)];
  });

/** What the caller has brought along, or the store has at hand. */
async function storedBody({ id, content, size }: Wanted, listed: readonly ListedAttachment[]): Promise<Body> {
  if (content) return { content: Buffer.from(content, 'base64') };
  const row = listed.find((one) => one.id === id);
  const file = row?.contentPath && joinInside(DEFAULT_ATTACHMENTS_DIR, row.contentPath);
  if (file && (await isAttachFileWhole(row))) return { file };
  const [stored] = row && !file ? await dataBase.getMessageAttachments(row.previewId, [row.id]) : [];
  if (stored?.content) return { content: Buffer.from(stored.content, 'base64') };
  return size === 0 ? { content: new Uint8Array() } : undefined;
}

const listOf = (previewId: number): readonly ListedAttachment[] =>
  previewId ? dataBase.getAttachesInfo(previewId) : [];

/** Of several with one name and size, which is meant; -1 when the store does not know it. */
const placeAmongAlike = (wanted: Wanted, listed: readonly ListedAttachment[]): number =>
  alike(listed, wanted).findIndex(({ id }) => id === wanted.id);
